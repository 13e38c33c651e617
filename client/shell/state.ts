import type { Post } from '../feed/records';

/** The signed-in account. */
export interface User {
  /** Names the account everywhere; means nothing by itself. */
  sub: string;
  name: string;
  /** The handle, without its "@". */
  username: string;
  picture: string | null;
  badge: Badge | null;
  /** The slug of the person's own city. */
  city: string;
  email: string;
  phone: string;
  birthdate: string;
  gender: string;
  address: string;
  state: string;
  /** JSON text: nome, quadra, bloco, apto, complemento. */
  address_extra: string | null;
  painel: { permissoes: string[] } | null;
  allowMediaDownload: boolean;
  /** False for somebody who came through a sign-in provider, which knows little, and has not told the rest. */
  profileDone: boolean;
}

export type Badge = 'azul' | 'douro' | 'embaixador';

/** A city of the network. "todas" stands for the whole country and is none of them. */
export interface City {
  /** "<name>-<uf>" */
  slug: string;
  name: string;
  uf?: string;
}

// A script that comes on demand may belong to a newer build than the page, and then brings a second state. The two would
// disagree about who is signed in and what is on screen, so the page starts afresh; but once for each build, not for ever,
// and not while somebody would lose what they are doing.
if (globalThis.window?.hasState) {
  const build = document.documentElement.dataset.build ?? '';
  if (!window.busyWith?.() && sessionStorage.getItem('vorale.recomecou') !== build) {
    sessionStorage.setItem('vorale.recomecou', build);
    location.reload();
  }
  throw new Error('Há uma versão nova da Voralê. Atualize a página para abrir isto.');
}
if (globalThis.window) window.hasState = true;

/** What every screen of the main page reads. It lives as long as the page. */
export const state = {
  user: null as User | null,
  cities: [] as City[],
  city: 'todas',
  feedScope: 'todas' as 'todas' | 'seguindo',
  boardKind: '',
  cursor: null as string | null,
  seenPosts: new Set<number>(),
  savedIds: new Set<number>(),
  /** Every post drawn, by its id. */
  postsById: new Map<number, Post>(),
  /** Whether the paid badge lifts the clip limit; null until asked. */
  seloAtivo: null as boolean | null,
  /** The name of the view on screen. */
  view: '',
};
