import { formatDayAndClock } from '../../../common/dates';
import { inQuotes } from '../../../common/text';
import { isOver, rideUrl } from '../../local';
import { midiaUrl } from '../../shell/format';
import { html, type Value } from '../../shell/html';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import { precoComPromo } from '../../shell/ui/price';
import { isInReach } from '../../trazi';
import { cityName } from '../cities/name';
import type { Post } from '../records';

/** What a post announces: for sale, a professional, an event, a store or a creator. It stands in place of the post's own media. */
export const renderAttached = (post: Post) =>
  (post.market && renderPostFeira(post)) ||
  (post.professional && renderPostProfissional(post)) ||
  (post.event && renderPostEvento(post)) ||
  (post.trazi_store && renderPostTrazi(post)) ||
  (post.blg_creator && renderPostCriador(post));

interface RecordCard {
  area: string;
  /** Icon and name of the part of the network that it comes from. */
  seal: [symbol: Value, name: string];
  title: string;
  price?: Value;
  details: Value[];
  actions: Value;
  picture?: string | null;
  /** Sold, closed or expired. */
  unavailable?: boolean;
}

const recordCard = ({ area, seal, title, price, details, actions, picture, unavailable }: RecordCard) => html`
  <div class="card listing ${unavailable && 'unavailable'}" data-area="${area}">
    ${picture && html`<div class="picture"><img src="${midiaUrl(picture)}" alt="${title}" width="840" height="525" sizes="auto, 100vw" loading="lazy" decoding="async"></div>`}
    <div class="about">
      <p class="meta"><span class="tag">${seal}</span></p>
      <h2>${title}</h2>
      ${price && html`<p class="price">${price}</p>`}
      ${details.filter(Boolean).map((detail) => html`<p class="meta">${detail}</p>`)}
      <div class="actions">${actions}</div>
    </div>
  </div>`;

function renderPostFeira(post: Post) {
  const market = post.market as NonNullable<Post['market']>;
  const { id, title, price_cents, promo_cents, status, ativo, vencido, esgotado, boosted, canal, mudou } = market;
  return recordCard({
    area: 'market',
    seal: [icon('shopping-bag'), 'Viviz od Evoz'],
    picture: post.image_r2_key,
    unavailable: !ativo,
    title: title || post.body,
    price: !mudou && precoComPromo(price_cents, promo_cents),
    details: [
      mudou && 'O anúncio mudou depois deste post. Veja o preço nele.',
      canal &&
        html`<a class="link" href="/loja/${encodeURIComponent(post.author_sub)}" title="Ver a loja deste canal">${icon('megaphone', 'small')}${canal.nome || `@${canal.username}`}</a>`,
      boosted && html`<span class="tag">Destaque</span>`,
      ativo && esgotado && html`<span class="tag">Esgotado</span>`,
      post.body !== title && post.body,
    ],
    actions: ativo
      ? html`<a class="btn quiet" href="/anuncio/${id}">${icon('shopping-bag')}Ver anúncio</a>${papoRapidoHTML(post, 'Perguntar no Devu Vave')}`
      : html`<span class="state">${status === 'vendido' ? 'Vendido' : vencido ? 'Anúncio vencido' : 'Fora do ar'}</span>`,
  });
}

function renderPostProfissional(post: Post) {
  const { id, name, title, services_tags, city } = post.professional as NonNullable<Post['professional']>;
  return recordCard({
    area: 'pros',
    seal: [icon('user'), 'Profissional'],
    picture: post.image_r2_key,
    title: name || post.body,
    details: [title && inQuotes(title), services_tags && `#${services_tags.replaceAll(', ', ' #')}`, cityName(city || post.city, city)],
    actions: html`<a class="btn quiet" href="/profissionais?id=${id || 0}">Ver perfil</a>${papoRapidoHTML(post, 'Chamar no Devu Vave')}`,
  });
}

function renderPostEvento(post: Post) {
  const event = post.event as NonNullable<Post['event']>;
  const { id, title, starts_at, place, cancelled } = event;
  const ride = !isOver(event) && isInReach(event.city) && (rideUrl(event) || '/trazi');
  return recordCard({
    area: 'events',
    seal: [icon('calendar-days'), 'Evento'],
    title: title || post.body,
    details: [starts_at && formatDayAndClock(starts_at), place],
    actions: html`
      <a class="btn quiet" href="/eventos?id=${id || 0}">Ver evento</a>
      ${cancelled ? html`<span class="state">Cancelado</span>` : ride && html`<a class="btn quiet" href="${ride}">${icon('car')}Ir com o Trazi</a>`}`,
  });
}

function renderPostTrazi(post: Post) {
  const { name, category, city, active } = post.trazi_store as NonNullable<Post['trazi_store']>;
  const open = Number(active ?? 1) !== 0;
  return recordCard({
    area: 'rides',
    seal: [icon('car'), 'Trazi'],
    picture: post.image_r2_key,
    title: name || post.body,
    details: [category, cityName(city || post.city, city)],
    actions: open ? html`<a class="btn quiet" href="/trazi">Pedir no Trazi</a>` : html`<span class="state">Loja fechada agora</span>`,
  });
}

function renderPostCriador(post: Post) {
  const { name, handle, categories, city, uf } = post.blg_creator as NonNullable<Post['blg_creator']>;
  return recordCard({
    area: 'videos',
    seal: [icon('star'), 'Vezoruvaveru'],
    title: name || post.body,
    details: [handle && `@${handle}`, categories?.trim(), city + (uf && ` - ${uf}`)],
    actions: html`<a class="btn quiet" href="/vezoruvaveru">Ver criador</a>${papoRapidoHTML(post, 'Falar com o criador')}`,
  });
}

/** Talks to the author in one tap. Nobody talks to themselves. */
const papoRapidoHTML = ({ author_sub }: Post, rotulo = 'Devu Vave') =>
  author_sub !== state.user?.sub &&
  html`<button class="btn" data-papo-sub="${author_sub}" title="Abrir conversa no Devu Vave">${icon('message-circle')}${rotulo}</button>`;
