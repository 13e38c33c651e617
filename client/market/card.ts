import { hasPromotion } from '../../common/money';
import { fmtCount, fmtTime, midiaUrl } from '../shell/format';
import { html } from '../shell/html';
import { icon } from '../shell/ui/icon';
import { precoComPromo } from '../shell/ui/price';
import { cityLabel } from './city-name';
import type { MarketItem } from './records';
import '../shell/styles/heart.css';
import './card.css';

/** What keeps a listing from being bought, in a word; empty while it can be. */
export function unavailableLabel({ status, no_ar, esgotado }: Pick<MarketItem, 'status' | 'no_ar' | 'esgotado'>) {
  if (status === 'vendido') return 'Vendido';
  if (status === 'pendente') return 'Aguardando pagamento';
  if (status === 'recusado') return 'Recusado';
  if (!no_ar) return 'Fora do ar';
  return esgotado ? 'Esgotado' : '';
}

/** A title or a description may say "pague antes". What goes by post is paid when it is there, too. */
export const PAY_LATER = 'Pague só depois de ver';

/** Stands in place of a photo. */
export const photoPlaceholder = html`<span class="no-photo" aria-hidden="true">🛍️</span>`;

export const isVerified = ({ seller_badge, seller_has_selo }: Pick<MarketItem, 'seller_badge' | 'seller_has_selo'>) =>
  seller_badge === 'azul' || seller_has_selo;

const stars = (rating: number, reviews: number) => `★ ${rating.toFixed(1)} (${reviews})`;

/** "★ 4.5 (12)". Where there is none it says so: a title may hold stars. */
export const ratingText = (rating: number, reviews: number) =>
  rating > 0 ? html`<span class="rating">${stars(rating, reviews)}</span>` : 'sem avaliações';

export const heartButton = ({ id, favorito }: Pick<MarketItem, 'id' | 'favorito'>) =>
  html`<button class="icon-btn heart" data-favorito="${id}" aria-pressed="${favorito}" aria-label="Favoritar">${icon('heart')}</button>`;

/** A listing in a grid or a strip. */
export function renderMarketCard(item: MarketItem) {
  const unavailable = unavailableLabel(item);
  return html`
    <article class="offer ${unavailable && 'unavailable'}">
      ${heartButton(item)}
      <a href="/anuncio/${item.id}">
        <span class="picture">
          ${item.image_r2_key ? html`<img src="${midiaUrl(item.image_r2_key)}" alt="${item.title}" width="840" height="630" sizes="auto, 50vw" loading="lazy" decoding="async">` : photoPlaceholder}
          <span class="marks">
            ${unavailable && html`<b class="mark sold">${unavailable}</b>`}
            ${item.boosted && html`<b class="mark">Destaque</b>`}
            ${isVerified(item) && html`<b class="mark" title="Vendedor Verificado com Rove Divi">🛡️ Verificado</b>`}
          </span>
        </span>
        <span class="price inline">${precoComPromo(item.price_cents, item.promo_cents)}${hasPromotion(item) && html` <b class="mark sale">Oferta</b>`}</span>
        <span class="name"><bdi>${item.title}</bdi></span>
        <span class="meta">${icon('map-pin', 'small')}${cityLabel(item.city)} · ${fmtTime(item.created_at)}</span>
        ${item.seller_rating > 0 && html`<span class="meta rating">${stars(item.seller_rating, item.seller_reviews)}</span>`}
        <span class="meta">${icon('eye', 'small')}${fmtCount(item.views)} visualizações</span>
      </a>
    </article>`;
}
