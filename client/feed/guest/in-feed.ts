import { fmtPrice } from '../../../common/money';
import type { Profissional } from '../../local/records';
import type { MarketItem } from '../../market/records';
import { linkEntrar, rotaAtualParaRetorno } from '../../shell/account/return';
import { providerMark } from '../../shell/account/signin/providers';
import { $ } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { element, html, type Markup } from '../../shell/html';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import '../../shell/account/guest/invitation.css';
import './guest.css';

interface Tile {
  href: string;
  /** A picture, or the sign of what is always there. */
  picture: string | Markup;
  title: string;
  line: string;
}

const sign = (emoji: string) => html`<span class="sign" aria-hidden="true">${emoji}</span>`;

/** Where there is too little to show, these places stand in. */
const PLACES: Tile[] = [
  { href: '/feira', picture: sign('🛍️'), title: 'Viviz od Evoz', line: 'Compre, venda e negocie na cidade' },
  { href: '/profissionais', picture: sign('🛠️'), title: 'Profissionais', line: 'Prestadores e empresas avaliados' },
  { href: '/vovovo', picture: sign('💘'), title: 'Vovovo Voralê', line: 'Conheça pessoas e encontros perto' },
  { href: '/eventos', picture: sign('🎟️'), title: 'Eventos & Ingressos', line: 'Shows, festas e encontros locais' },
];

const listingTile = ({ id, title, price_cents, image_r2_key, seller_picture }: MarketItem): Tile => ({
  href: `/anuncio/${id}`,
  picture: image_r2_key ? midiaUrl(image_r2_key) : seller_picture || gerarAvatar(title),
  title,
  line: `Viviz od Evoz · ${fmtPrice(price_cents)}`,
});

const professionalTile = ({ name, title, avatarUrl }: Profissional): Tile => ({
  href: '/profissionais',
  picture: avatarUrl || gerarAvatar(name),
  title: name,
  line: title,
});

const tileCard = ({ href, picture, title, line }: Tile) => html`
  <a class="row" href="${href}">
    ${typeof picture === 'string' ? html`<span class="avatar thing"><img src="${picture}" alt="" width="56" height="56" loading="lazy"></span>` : picture}
    <span class="grow"><span class="name cut">${title}</span><span class="meta cut">${line}</span></span>
  </a>`;

let asked = 0;

/** Puts four things of the town after the fourth post. Without an answer the feed stays as it is. */
export async function showTown(feed: HTMLElement) {
  if (state.user || $('#guest-eco-inline', feed)) return;
  const mine = ++asked;
  const city = encodeURIComponent(state.city);
  const replies = await Promise.all([
    api<{ items: MarketItem[] }>(`/api/market?city=${city}&limit=2`),
    api<{ professionals: Profissional[] }>(`/api/profissionais?cidade=${city}`),
  ]).catch(() => null);
  if (!replies || mine !== asked || state.user) return;

  const [{ items }, { professionals }] = replies;
  const tiles = [...items.slice(0, 2).map(listingTile), ...professionals.slice(0, 2).map(professionalTile)];
  const places = PLACES.filter(({ href }) => !tiles.some((tile) => tile.href === href));
  const town = element(html`
    <section class="card guest-town" id="guest-eco-inline" aria-labelledby="guest-eco-title">
      <h2 id="guest-eco-title">🌐 Acontecendo agora no ecossistema Voralê</h2>
      <div class="tiles">${[...tiles, ...places].slice(0, 4).map(tileCard)}</div>
    </section>`);
  // It comes late, so it keeps out of sight: after the fourth post, or further down for somebody who has read on.
  const posts = [...feed.querySelectorAll(':scope > [data-post-id]')];
  const before = posts.slice(3).find((post) => post.getBoundingClientRect().bottom > innerHeight) ?? posts.at(-1);
  if (before) before.after(town);
  else feed.append(town);
}

/** Ends the feed with an invitation to join. */
export function showWall(feed: HTMLElement, readOn: () => unknown) {
  if (state.user || $('#guest-feed-wall', feed)) return;
  const route = rotaAtualParaRetorno();
  const wall = element(html`
    <section class="invitation" id="guest-feed-wall" aria-labelledby="guest-wall-title">
      <span class="sign" aria-hidden="true">🚀</span>
      <h2 id="guest-wall-title">Gostou do que está rolando na sua cidade?</h2>
      <p>Crie sua conta grátis em 1 clique com o Google para continuar navegando sem limites, curtir, comentar, assistir todos os Flashes e conversar no Devu Vave.</p>
      <a class="btn quiet" href="${linkEntrar(route, '/auth/google/start')}">${providerMark('google')}Entrar com Google em 1 clique</a>
      <a class="btn" href="${linkEntrar(route, '/cadastro')}">Criar conta grátis</a>
      <button class="link">Ver mais um pouco</button>
    </section>`);
  $('button', wall)?.addEventListener('click', () => {
    wall.remove();
    return readOn();
  });
  feed.append(wall);
}
