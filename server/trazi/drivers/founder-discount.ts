import { getPrices } from '../../payments/prices';

/** What the first drivers save of the paid badge, in hundredths of a percent. */
export const FOUNDER_DISCOUNT_BPS = 4000;

const discounted = (cents: number) => Math.round((cents * (10_000 - FOUNDER_DISCOUNT_BPS)) / 10_000);

/** What the paid badge costs one of the first drivers. */
export function founderBadgePrices() {
  const { selo_mensal_cents, selo_anual_cents } = getPrices();
  return { mensalComDescontoCents: discounted(selo_mensal_cents), anualComDescontoCents: discounted(selo_anual_cents) };
}
