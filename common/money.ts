/** Amounts are whole cents wherever they are stored, added up or formatted. Some replies carry reais: `reaisToCents` comes first. */

/**
 * "R$ 1.234,50", which no line breaks apart. Written by hand, because making an `Intl.NumberFormat` takes a slow phone longer than
 * drawing a card.
 */
export function formatCents(cents: number) {
  const digits = String(Math.abs(Math.round(cents))).padStart(3, '0');
  const reais = digits.slice(0, -2).replace(/\B(?=(\d{3})+$)/g, '.');
  return `${cents < 0 ? '-' : ''}R$\u00a0${reais},${digits.slice(-2)}`;
}

/** The same with its centavos only where there are any: "R$ 350", "R$ 350,50". */
export const fmtReais = (cents: number) => formatCents(cents).replace(/,00$/, '');

/** Rounds, because 19.9 * 100 is not 1990. */
export const reaisToCents = (reais: number) => Math.round(reais * 100);

/** The price of a listing: without one it is free. */
export const fmtPrice = (cents: number | null | undefined) => (cents ? formatCents(cents) : 'Grátis');

/** "1234,50", as people type it. */
export const plainCents = (cents: number) => (cents / 100).toFixed(2).replace('.', ',');

/** An amount in reais as people type it: "1.000,50", "1.000", "45.5"; 0 for an empty field, NaN for anything else. */
export function parseReais(typed: string) {
  const amount = typed.trim().replace(/^R\$\s*/, '');
  const isGrouped = /^[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/.test(amount);
  const plain = (isGrouped ? amount.replaceAll('.', '') : amount).replace(',', '.');
  return /^\d{0,15}\.?\d{0,2}$/.test(plain) ? Number(plain) : Number.NaN;
}

interface Priced {
  price_cents: number;
  promo_cents: number;
}

/** Whether a listing's promotion counts. */
export const hasPromotion = ({ price_cents, promo_cents }: Priced) => promo_cents > 0 && promo_cents < price_cents;

/** What a listing costs today, in cents. */
export const salePrice = (listing: Priced) => (hasPromotion(listing) ? listing.promo_cents : listing.price_cents);
