import { post } from '../../shell/request';

/** Reports that a brand was seen or tapped. Nobody waits for it, and a lost one does no harm. */
export const countBrand = (id: number, what: 'view' | 'click') =>
  void post(`/api/brands/${id}/${what}`, undefined, { key: crypto.randomUUID() }).catch(() => {});
