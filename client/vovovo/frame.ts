import { abrirModalCadastro } from '../shell/account/guest';
import { must } from '../shell/dom/query';
import { get } from '../shell/request';
import { sessionKnown } from '../shell/session';
import { state } from '../shell/state';
import { tabs } from '../shell/ui/tabs';
import { showFilters } from './filters';
import type { VovovoDeck } from './records';
import { draw, type Tab, vovovoApp } from './state';
import { el, view } from './view';

const TABS: Tab[] = ['descobrir', 'explorar', 'matches', 'perfil'];

const markTab = tabs<Tab>(must('.tabs', view), mudarAbaVovovo);

/** Shows one of the four tabs, and draws it anew. Any other name opens the deck. */
export function mudarAbaVovovo(name: string) {
  const tab = TABS.find((one) => one === name) ?? 'descobrir';
  vovovoApp.tab = tab;
  markTab(tab);
  draw(tab);
}

/** The filters of the request that is running. */
let requested = '';

const deckQuery = () => {
  const { pref, intent, km, city } = vovovoApp;
  return String(new URLSearchParams({ pref, intent, km: String(km), city }));
};

/**
 * Opens the section, on a tab if one is given, and loads the deck. One request runs at a time; if the filters were changed
 * meanwhile, another follows, or the deck would show people whom the filters leave out.
 */
export async function abrirVovovoApp(abaInicial?: string): Promise<void> {
  await sessionKnown; // else a member would first see what guests see
  showFilters();
  if (abaInicial) mudarAbaVovovo(abaInicial);
  else markTab(vovovoApp.tab);
  if (vovovoApp.loading) return;
  vovovoApp.loading = true;
  vovovoApp.failure = null;
  if (!vovovoApp.cards.length) draw('descobrir');
  try {
    do {
      requested = deckQuery();
      await loadDeck(requested);
    } while (requested !== deckQuery());
  } catch (error) {
    vovovoApp.cards = [];
    vovovoApp.failure = error;
  }
  Object.assign(vovovoApp, { loading: false, i: 0, photoIdx: 0 });
  atualizarBadgesVovovo();
  atualizarNudgePerfil();
  draw('descobrir');
  draw('explorar');
  if (vovovoApp.tab === 'matches' || vovovoApp.tab === 'perfil') draw(vovovoApp.tab);
}

async function loadDeck(query: string) {
  if (!state.user) return;
  const { meuPerfil, minhasFotos, counts, cards } = await get<VovovoDeck>(`/api/vovovo/deck?${query}`);
  Object.assign(vovovoApp, { perfil: meuPerfil, photos: minhasFotos, counts, cards });
}

/** The mark of new matches and arrows, and how many people there are. */
export function atualizarBadgesVovovo() {
  const { counts, cards } = vovovoApp;
  const waiting = counts.matches + counts.flechadas;
  const badge = el('cd-matches-badge');
  badge.textContent = waiting > 99 ? '99+' : String(waiting);
  badge.hidden = !waiting;
  const people = cards.length === 1 ? 'pessoa disponível' : 'pessoas disponíveis';
  el('vovovo-app-sub').textContent = cards.length
    ? `${cards.length} ${people} · namoro, amizade e encontros`
    : 'namoro, amizade e encontros reais';
}

/** Says what is missing until others see the member. */
export function atualizarNudgePerfil() {
  const { perfil, photos } = vovovoApp;
  const isComplete = !!perfil?.enabled && (perfil.age ?? 0) >= 18;
  el('cd-nudge').hidden = !state.user || (isComplete && photos.length > 0);
  el('cd-nudge-text').textContent = isComplete
    ? 'Adicione pelo menos 1 foto no seu perfil do Vovovo para receber mais curtidas e aparecer na Zazur.'
    : 'Complete seu perfil do Vovovo (idade, objetivo e interesses) para aparecer para outras pessoas.';
}

export const vovovoPedirLogin = () => abrirModalCadastro('vovovo');
