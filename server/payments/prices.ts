import { eq } from 'drizzle-orm';
import { db } from '../core/db';
import { prices } from './schema';

/** What the network charges, and for how long. Names ending in "_cents" are money, the others days or listings. */
const DEFAULTS = {
  selo_mensal_cents: 1990,
  selo_mensal_dias: 30,
  selo_anual_cents: 19900,
  selo_anual_dias: 365,
  feira_gratis_dias: 7,
  feira_espera_dias: 7,
  feira_destaque_cents: 990,
  feira_destaque_dias: 15,
  selo_anuncios: 10,
  selo_anuncio_dias: 30,
  ads_dia_cents: 500,
  ads_dias: 7,
};

export type PriceName = keyof typeof DEFAULTS;
export type Prices = Record<PriceName, number>;

export const getPrices = (): Prices => ({
  ...DEFAULTS,
  ...(Object.fromEntries(
    db
      .select()
      .from(prices)
      .all()
      .map(({ name, value }) => [name, value]),
  ) as Partial<Prices>),
});

export const priceOf = (name: PriceName) => db.select().from(prices).where(eq(prices.name, name)).get()?.value ?? DEFAULTS[name];
