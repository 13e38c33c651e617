import { fmtPrice, salePrice } from '../../../common/money';
import type { Profissional } from '../../local/records';
import type { MarketItem } from '../../market/records';
import { midiaUrl } from '../../shell/format';
import { element, html, type Markup } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { avatar } from '../../shell/ui/avatar';
import { EXTRAS_AFTER_POST, insertAfterPost } from '../list/insert';
import './tiles.css';

interface Tile {
  href: string;
  /** A picture, or the sign of what is always there. */
  picture: Markup;
  title: string;
  detail: string;
}

const sign = (emoji: string) => html`<span class="sign" aria-hidden="true">${emoji}</span>`;

/** Where there is too little to show, these stand in. */
const FALLBACK_TILES: Tile[] = [
  { href: '/feira', picture: sign('🛍️'), title: 'Viviz od Evoz', detail: 'Compre, venda e negocie na cidade' },
  { href: '/profissionais', picture: sign('🛠️'), title: 'Profissionais', detail: 'Prestadores e empresas avaliados' },
  { href: '/vovovo', picture: sign('💘'), title: 'Vovovo Voralê', detail: 'Conheça pessoas e encontros perto' },
  { href: '/eventos', picture: sign('🎟️'), title: 'Eventos & Ingressos', detail: 'Shows, festas e encontros locais' },
];

const listingTile = ({ id, title, image_r2_key, seller_picture, ...price }: MarketItem): Tile => ({
  href: `/anuncio/${id}`,
  picture: avatar(title, image_r2_key ? midiaUrl(image_r2_key) : seller_picture),
  title,
  detail: `Viviz od Evoz · ${fmtPrice(salePrice(price))}`,
});

const professionalTile = ({ name, title, avatarUrl }: Profissional): Tile => ({
  href: '/profissionais',
  picture: avatar(name, avatarUrl),
  title: name,
  detail: title,
});

const tileCard = ({ href, picture, title, detail }: Tile) => html`
  <a class="row" href="${href}">
    ${picture}
    <span class="grow"><span class="name cut">${title}</span><span class="meta">${detail}</span></span>
  </a>`;

/** Shows a guest, among the first posts, four other things of the town. Without a reply the feed stays as it is. */
export async function inserirVitrineEcoNoFeed(list: HTMLElement, signal: AbortSignal) {
  const city = encodeURIComponent(state.city);
  const [{ items }, { professionals }] = await Promise.all([
    get<{ items: MarketItem[] }>(`/api/market?city=${city}&limit=2`, { signal }),
    get<{ professionals: Profissional[] }>(`/api/profissionais?cidade=${city}`, { signal }),
  ]);
  const tiles = [...items.slice(0, 2).map(listingTile), ...professionals.slice(0, 2).map(professionalTile)];
  const fallbacks = FALLBACK_TILES.filter(({ href }) => !tiles.some((tile) => tile.href === href));
  const block = element(html`
    <section class="card" id="guest-eco-inline" aria-labelledby="guest-eco-title">
      <h2 id="guest-eco-title">🌐 Acontecendo agora no ecossistema Voralê</h2>
      <div class="tiles">${[...tiles, ...fallbacks].slice(0, 4).map(tileCard)}</div>
    </section>`);
  insertAfterPost(list, block, EXTRAS_AFTER_POST.guestTiles);
}
