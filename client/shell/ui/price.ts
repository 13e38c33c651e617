import { fmtPrice, hasPromotion } from '../../../common/money';
import { html } from '../html';

/** What a listing costs, in cents: during a promotion the full price is struck through before the lower one. */
export const precoComPromo = (price_cents = 0, promo_cents = 0) =>
  hasPromotion({ price_cents, promo_cents })
    ? html`<s class="meta">${fmtPrice(price_cents)}</s> <b>${fmtPrice(promo_cents)}</b>`
    : html`<b>${fmtPrice(price_cents)}</b>`;
