import { MAX_COUNTED, type VovovoIntent } from '../../common/dating';
import type { VovovoCard, VovovoCounts, VovovoFoto, VovovoInteracoes, VovovoPerfil } from './records';

export type Tab = 'descobrir' | 'explorar' | 'matches' | 'perfil';

/** What every part of the section reads and writes. It lives as long as the page. */
export const vovovoApp = {
  tab: 'descobrir' as Tab,
  /** The people of the last deck, in the server's order; the grid and the detail view hold the same objects. */
  cards: [] as VovovoCard[],
  /** The member's own profile and photos. */
  perfil: null as VovovoPerfil | null,
  photos: [] as VovovoFoto[],
  interactions: { matches: [], flechadasRecebidas: [], curtidasRecebidas: [] } as Omit<VovovoInteracoes, 'counts'>,
  counts: { curtidas: 0, flechadas: 0, matches: 0 } as VovovoCounts,

  /** The filters of the deck. */
  km: 100,
  pref: 'ambos' as VovovoPerfil['pref'],
  intent: 'todos' as VovovoIntent | 'todos',
  city: 'todas',
  /** The quick filter of the grid. */
  exploreFilter: 'todos' as VovovoIntent | 'todos' | 'online' | 'verificados',

  /** The active card, and which of its photos is shown. At the number of cards the deck is at its end. */
  i: 0,
  photoIdx: 0,
  /** How many people there are with those who are not loaded yet. */
  total: 0,
  /** The page of people after the last card, as the server names it; null when these are all. */
  next: null as string | null,
  loading: false,
  /** Why the deck, or its next page, did not load. */
  failure: null as unknown,

  /** What is chosen in the form of the own profile. */
  selectedInterests: new Set<string>(),
  selectedIntent: '' as VovovoIntent | '',

  detailCard: null as VovovoCard | null,
  detailPhotoIdx: 0,
};

/** How many people there are, as it is shown. */
export const totalText = () => (vovovoApp.total < MAX_COUNTED ? String(vovovoApp.total) : `${MAX_COUNTED}+`);

const ofMember = structuredClone({ ...vovovoApp });

/** For when somebody else signs in: nothing of the former member stays, their filters included. */
export const forgetMember = () =>
  Object.assign(vovovoApp, structuredClone({ ...ofMember, tab: vovovoApp.tab, loading: vovovoApp.loading }));

const drawers: Partial<Record<Tab, () => unknown>> = {};

/** A tab says how it is drawn, so that what changes the state need not import it. */
export const onDraw = (tab: Tab, draw: () => unknown) => void Object.assign(drawers, { [tab]: draw });

/** Draws the open tab, if it is one of these: each of the others is drawn when it is opened. */
export function draw(...tabs: Tab[]) {
  if (tabs.includes(vovovoApp.tab)) drawers[vovovoApp.tab]?.();
}
