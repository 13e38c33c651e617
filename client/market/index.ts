import type { BoostKind } from './boost';

/** What other features may call. */

/** Offers to show something of one's own to more people: a listing, a storefront, a clip or an event. */
export const impulsionarItem = async (kind: BoostKind, refId: string | number, title: string) =>
  (await import('./boost')).impulsionarItem(kind, refId, title);
