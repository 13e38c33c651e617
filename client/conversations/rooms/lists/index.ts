import { REGIOES, TEMAS_SALA } from '../../../../common/rooms';
import { onCity } from '../../../shell/city';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { get } from '../../../shell/request';
import type { Route } from '../../../shell/router';
import { sessionKnown } from '../../../shell/session';
import { state } from '../../../shell/state';
import { emptyBlock, showList } from '../../../shell/ui/list';
import { tabs } from '../../../shell/ui/tabs';
import type { Group } from '../records';
import { grupos } from '../state';
import { renderGrupoPrivadoCard, renderSalaCard } from './cards';
import { initCreateForm } from './create';
import { carregarConvites, initInvitations } from './invitations';
import { view } from './view';

/** The general theme, which is the first, and the default city's, the last, have no chip. */
const THEME_CHIPS = Object.entries({ ...TEMAS_SALA, cidade: 'Cidades' }).slice(1, -1);
const REGION_CHIPS = REGIOES.map((region): [string, string] => [region, region]);

/** The signal of the route that shows the lists: their own, or that of the room beside them. */
let routeSignal = AbortSignal.abort();

const selectTab = tabs<Group['tipo']>(must('.tabs', view), showCreateButton);
showTab('publica');
initCreateForm();
initInvitations(() => carregarGruposPrivados());
initFilter(must('#sala-temas', view), [['', 'Todas'], ...THEME_CHIPS], (tema) => {
  grupos.tema = tema;
  return carregarSalas();
});
initFilter(must('#grupo-scope', view), [['', 'Brasil'], ...REGION_CHIPS], (region) => {
  grupos.region = region;
  return carregarGruposPrivados();
});
let listedCity = state.city;
onCity(() => !routeSignal.aborted && listedCity !== state.city && carregarSalas());
// A phone loads no lists beside a room; turned sideways, it has room for them.
matchMedia('(width >= 48rem)').addEventListener('change', ({ matches }) => matches && !routeSignal.aborted && showListsBeside(routeSignal));

/** Fills a row of chips of which one is chosen, at first the first. */
function initFilter(row: HTMLElement, choices: [value: string, label: string][], onChoose: (value: string) => unknown) {
  put(
    row,
    html`${choices.map(([value, label], i) => html`<button class="chip" value="${value}" aria-pressed="${i === 0}">${label}</button>`)}`,
  );
  row.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest('button');
    if (!chosen) return;
    for (const chip of row.children) chip.ariaPressed = String(chip === chosen);
    chosen.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    void onChoose(chosen.value);
  });
}

function showCreateButton(tipo: Group['tipo']) {
  must('#btn-criar-grupo', view).hidden = tipo !== 'publica';
  must('#btn-criar-grupo-privado', view).hidden = tipo !== 'privada';
}

/** Shows the open rooms, or the person's own groups. */
export function showTab(tipo: Group['tipo']) {
  selectTab(tipo);
  showCreateButton(tipo);
}

export async function showGruposView({ signal, returning }: Pick<Route, 'signal' | 'returning'>) {
  if (signal.aborted) return;
  routeSignal = signal;
  await Promise.all([carregarSalas(returning), carregarGruposPrivados(returning)]);
}

/** On a wide screen the lists stand beside the open room. Rows that are drawn stay, and with them the scroll position. */
export function showListsBeside(signal: AbortSignal) {
  view.hidden = false;
  routeSignal = signal;
  const isLoaded = view.querySelector('.room-card') && !view.querySelector('[aria-busy="true"], .retry');
  if (isLoaded) markOpenRoom();
  else if (must('.list-pane', view).checkVisibility()) void showGruposView({ signal, returning: false });
}

function markOpenRoom() {
  for (const link of view.querySelectorAll('.room-card'))
    link.ariaCurrent = link.getAttribute('href') === location.pathname ? 'page' : null;
}

const loadGroups = (query: Record<string, string>) => async (signal: AbortSignal) =>
  (await get<{ groups: Group[] }>(`/api/groups?${new URLSearchParams(query)}`, { signal })).groups;

const isDrawn = (list: HTMLElement) => !!list.querySelector('.room-card');

async function carregarSalas(returning = false) {
  const { tema } = grupos;
  const list = must('#salas-list', view);
  const isSameCity = listedCity === state.city;
  listedCity = state.city;
  const query = { tipo: 'publica', ...(tema && { tema }) };
  await showList(list, {
    load: loadGroups({ ...query, city: state.city || 'todas' }),
    elsewhere: loadGroups(query),
    row: renderSalaCard,
    loading: html`<p class="loading">Carregando salas…</p>`,
    empty: 'Nenhuma sala nesse tema ainda. Crie a primeira e chame a conversa.',
    isDrawn: returning && isSameCity && isDrawn(list),
    signal: routeSignal,
  });
  markOpenRoom();
}

async function carregarGruposPrivados(returning = false) {
  await sessionKnown;
  const list = must('#grupos-list', view);
  if (!state.user) return put(list, emptyBlock('Entre na sua conta para ver seus grupos privados e convites.'));
  const { region } = grupos;
  void carregarConvites(routeSignal);
  await showList(list, {
    load: loadGroups({ tipo: 'privada', meus: '1', ...(region && { region }) }),
    row: renderGrupoPrivadoCard,
    loading: html`<p class="loading">Carregando seus grupos…</p>`,
    empty: 'Você ainda não participa de nenhum grupo privado. Grupos com voz são criados por usuários com selo e entram por convite.',
    isDrawn: returning && isDrawn(list),
    signal: routeSignal,
  });
  markOpenRoom();
}
