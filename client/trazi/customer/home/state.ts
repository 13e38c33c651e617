import type { TraziStore } from '../../records';

/** What the home shows, for as long as the page lives. */
export const traziHome = {
  lojas: [] as TraziStore[],
  /** A mode of `TRAZI_GRUPOS`, "__favoritos", or a store's category; empty for everything. */
  cat: '',
  q: '',
  /** Ids, in the order in which they were added. */
  favoritos: [] as number[],
};
