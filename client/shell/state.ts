import { tabStorage } from './device/storage';
import type { City, User } from './records';

// A script that comes on demand may belong to a newer build than the page, and then brings a second state. The two would
// disagree about who is signed in and what is on screen, so the page reloads; but once for each build, not for ever,
// and not while somebody would lose what they are doing.
if (globalThis.window?.hasState) {
  const build = document.documentElement.dataset.build ?? '';
  if (!window.busyWith?.() && tabStorage.get('vorale.recomecou') !== build) {
    tabStorage.set('vorale.recomecou', build);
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
  postsById: new Map<number, FeatureRecords['post']>(),
  /** Whether the paid badge lifts the clip limit; null until asked. */
  seloAtivo: null as boolean | null,
  /** The name of the view on screen. */
  view: '',
};
