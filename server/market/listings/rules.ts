import { and, count, eq, gt, inArray, ne } from 'drizzle-orm';
import type { MarketRules } from '../../../client/market/records';
import { DAY_MS } from '../../../common/time';
import { hasPaidBadge } from '../../accounts/badges';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { getPrices } from '../../payments/prices';
import { listings } from '../schema';
import { freeListings } from './schema';

/** What selling costs, and what this person may publish now without paying. */
export function marketRules(account: Account | undefined): MarketRules {
  const prices = getPrices();
  const selo = !!account && hasPaidBadge(account);
  const ativos = account ? countInUse(account) : 0;
  const libera_em = account && !selo ? nextFreeAt(account, prices.feira_espera_dias) : null;
  return {
    gratis_dias: prices.feira_gratis_dias,
    espera_dias: prices.feira_espera_dias,
    pago_cents: prices.feira_destaque_cents,
    pago_dias: prices.feira_destaque_dias,
    selo_mensal_cents: prices.selo_mensal_cents,
    selo_mensal_dias: prices.selo_mensal_dias,
    selo_anual_cents: prices.selo_anual_cents,
    selo_limite: prices.selo_anuncios,
    selo_dias: prices.selo_anuncio_dias,
    selo,
    selo_ate: selo ? account.badge_until : null,
    ativos,
    pode_gratis: selo ? ativos < prices.selo_anuncios : !!prices.feira_gratis_dias && !libera_em,
    libera_em,
  };
}

/** A paused listing keeps its place, and one that was paid for takes none. */
const countInUse = ({ id }: Account) =>
  db
    .select({ total: count() })
    .from(listings)
    .where(
      and(
        eq(listings.seller_sub, id),
        inArray(listings.status, ['ativo', 'pausado']),
        gt(listings.ends_at, Date.now()),
        ne(listings.plan, 'pago'),
      ),
    )
    .get()?.total ?? 0;

function nextFreeAt({ id }: Account, waitDays: number) {
  const last = db.select().from(freeListings).where(eq(freeListings.seller_sub, id)).get();
  const next = last ? last.ends_at + waitDays * DAY_MS : 0;
  return next > Date.now() ? next : null;
}
