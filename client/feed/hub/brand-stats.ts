import { api } from '../../shell/request';

/** Tells the server that a brand was seen or tapped. Nobody waits for it, and a lost one does no harm. */
export const countBrand = (id: number, what: 'view' | 'click') =>
  void api(`/api/brands/${id}/${what}`, { method: 'POST', key: crypto.randomUUID() }).catch(() => {});
