import { Hono } from 'hono';
import type { Marca } from '../../client/feed/records';
import { Refusal } from '../core/fields';
import { Collection } from '../core/store';
import { mediaAddress } from '../media/media';

/** A sponsor, as the staff enter it. */
export interface Brand {
  id: number;
  name: string;
  /** "canto" is the side menu, "entrada" the entrance on phones. */
  slot: 'canto' | 'entrada';
  link: string;
  logo_key: string | null;
  starts_at: number;
  ends_at: number;
  active: boolean;
  views: number;
  clicks: number;
}

export const brands = new Collection<Brand>('brands');

/** The brands on air. They are the same in every city. */
export const runningBrands = () =>
  brands.filter(({ active, starts_at, ends_at }) => active && starts_at <= Date.now() && ends_at > Date.now());

export const brandFor = ({ id, name, link, logo_key }: Brand): Marca => ({
  id,
  nome: name,
  logo: logo_key && mediaAddress(logo_key),
  link: link || null,
});

/** Only the first brand of a list is shown, so each list begins with another one. */
let turn = 0;

const count = (id: string, what: 'views' | 'clicks') => {
  const brand = brands.get(Number(id));
  if (!brand) throw new Refusal(404, 'Esta marca não está mais no ar.');
  brands.change(brand, { [what]: brand[what] + 1 });
};

export const brandRoutes = new Hono()
  .get('/api/brands', (c) => {
    const found = runningBrands().filter(({ slot }) => slot === c.req.query('slot'));
    const first = found.length ? turn++ % found.length : 0;
    return c.json({ marcas: [...found.slice(first), ...found.slice(0, first)].map(brandFor) });
  })

  .post('/api/brands/:id/view', (c) => {
    count(c.req.param('id'), 'views');
    return c.json({ ok: true });
  })

  .post('/api/brands/:id/click', (c) => {
    count(c.req.param('id'), 'clicks');
    return c.json({ ok: true });
  });
