import { broadcastAccount } from './account/tab-sync';
import { forgetDrafts } from './device/draft';
import { leaveLayers } from './dom/layers';
import { changePicture } from './dom/pictures';
import { $ } from './dom/query';
import { fmtCount } from './format';
import { html, put, safeAddress } from './html';
import type { City, User } from './records';
import { api } from './request';
import { runIsolated } from './router';
import { state } from './state';
import { gerarAvatar } from './ui/avatar';
import { badgeIco } from './ui/icon';

const listeners: ((user: User | null) => unknown)[] = [];

/** Called whenever the page learns who is signed in. */
export const onSession = (listener: (user: User | null) => unknown) => listeners.push(listener);

/** Fulfilled once the page knows who is here. */
export const sessionKnown = new Promise((resolve) => onSession(resolve));

/** Whether somebody is signed in and has not chosen to appear offline. */
export const appearsOnline = () => !!state.user && localStorage.getItem('vorale.presenca.visivel') !== '0';

/** Asks who is signed in and draws the frame for them. Without an answer the person is a guest. */
export async function loadSession() {
  const reply = await api<{ user: User | null }>('/api/session').catch(() => null);
  state.user = reply?.user ?? null;
  state.seloAtivo = null;
  if (reply) broadcastAccount(state.user?.sub ?? '');
  if (state.user) {
    sessionStorage.removeItem('vorale_troca_de'); // the change of account has done its work
    runIsolated(carregarSalvos);
  }
  drawFrame(state.user);
  for (const listener of listeners) runIsolated(() => listener(state.user));
}

/** What is there for members only, or for guests only, carries that word as its class; the rest is filled here. */
function drawFrame(user: User | null) {
  document.body.classList.toggle('signed-in', !!user);
  document.body.classList.toggle('guest', !user);
  if (user) localStorage.setItem('vorale.membro', '1');
  else localStorage.removeItem('vorale.membro');
  drawPerson(user ?? {});
}

function drawPerson({ name, username, badge, picture }: Partial<User>) {
  const face = safeAddress(picture || gerarAvatar(name));
  for (const place of document.querySelectorAll<HTMLImageElement>('img[data-me]')) changePicture(place, face);
  put($('#nav-perfil .name') as HTMLElement, html`${name || 'Meu perfil'} ${badgeIco(badge)}`);
  put($('#nav-perfil .meta') as HTMLElement, html`${username && `@${username}`}`);
  put($('#user-name') as HTMLElement, html`${name || 'Você'}`);
}

/** The posts that the person saved. */
export async function carregarSalvos() {
  const reply = await api<{ ids?: (number | string)[] }>('/api/saved/ids').catch(() => null);
  state.savedIds = new Set((reply?.ids ?? []).map(Number));
  for (const card of document.querySelectorAll<HTMLElement>('[data-post-id]')) {
    const button = $('[data-save]', card);
    if (button) markSaved(button, state.savedIds.has(Number(card.dataset.postId)));
  }
}

export function markSaved(button: HTMLElement, saved: boolean) {
  button.ariaPressed = String(saved);
  button.ariaLabel = saved ? 'Salvo' : 'Salvar';
}

/** Fills the menu's profile block with what the person's profile says now. */
async function carregarNavPerfil() {
  if (!appearsOnline()) return;
  const reply = await api('/api/profile').catch(() => null);
  if (!reply || reply.error) return;
  const { profile, counts = {} } = reply;
  drawPerson({ ...state.user, ...profile });
  put($('#nav-following') as HTMLElement, html`<b>${fmtCount(counts.following || 0)}</b> Seguindo`);
  put($('#nav-followers') as HTMLElement, html`<b>${fmtCount(counts.followers || 0)}</b> Seguidores`);
}

/** Opens or closes the side menu, a drawer on small screens. */
export function menuLateralAbrir(abrir: boolean) {
  $('#menu')?.togglePopover(abrir);
}

/** The drawer: a popover whose links close it by opening another view, and whose buttons close it here. */
export function startMenu() {
  const menu = $('#menu');
  menu?.addEventListener('toggle', (event) => {
    const open = (event as ToggleEvent).newState === 'open';
    $('#btn-menu')?.setAttribute('aria-expanded', String(open));
    document.body.classList.toggle('menu-aberto', open);
    if (open) runIsolated(carregarNavPerfil);
  });
  menu?.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('button')) menuLateralAbrir(false);
  });
  // A phone turned on its side may have room for the menu as a column.
  matchMedia('(width >= 48rem)').addEventListener('change', () => menuLateralAbrir(false));
  $('#btn-signout')?.addEventListener('click', submitSignOut);
  $('#btn-signout-nav')?.addEventListener('click', submitSignOut);
}

/** Ends the session of this device: the server answers with a fresh page. */
export async function submitSignOut() {
  forgetDrafts();
  await leaveLayers();
  const form = document.createElement('form');
  form.method = 'post';
  form.action = '/sair';
  document.body.append(form);
  form.submit();
}

let citiesRequest: Promise<void> | undefined;

/** Asks once for the list of cities. Never fails: without the list there is the whole country. */
export const citiesLoaded = () => (citiesRequest ??= loadCities().catch(() => {}));

export async function loadCities() {
  const { cities } = await api<{ cities?: City[] }>('/api/cities');
  state.cities = cities ?? [];
}

/** A city's name for people. */
export const cidadeLabel = (slug: string) =>
  !slug || slug === 'todas' ? 'Brasil inteiro' : (state.cities.find((city) => city.slug === slug)?.name ?? 'Cidade');

/** Runs `start` for whoever is signed in, now or later. */
export function forMembers(start: () => unknown) {
  onSession((user) => user && start());
  return state.user && start();
}
