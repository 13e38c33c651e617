import { fmtPrice, hasPromotion } from '../../../common/money';
import { html } from '../html';

/** Keeps the amounts of a text on one line each. */
export const unbroken = (text: string) => text.replaceAll('R$ ', 'R$\u00a0');

/** What a listing costs, in cents: during a promotion the full price is struck through before the lower one. */
export const precoComPromo = (price_cents = 0, promo_cents = 0) =>
  hasPromotion({ price_cents, promo_cents })
    ? html`<s class="meta">${unbroken(fmtPrice(price_cents))}</s> <b>${unbroken(fmtPrice(promo_cents))}</b>`
    : html`<b>${unbroken(fmtPrice(price_cents))}</b>`;
