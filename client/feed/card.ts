import { fmtCount, fmtPrice, fmtTime, gerarAvatar, midiaUrl, textoRico } from '../shell/helpers';
import { html, type Markup } from '../shell/html';
import { icon, seal } from '../shell/icon';
import { cityName } from './cities';
import type { Poll, Post } from './post';

const profile = (sub: string) => `/perfil?u=${encodeURIComponent(sub)}`;

/** A post as people see it in a list. */
export const postCard = (post: Post) => html`
  <article class="card-post post" data-post-id="${post.id}" data-author-sub="${post.author_sub}">
    <header class="post-head">
      <a class="avatar" href="${profile(post.author_sub)}" aria-label="Abrir o perfil de ${post.author_name}"><img src="${post.author_picture || gerarAvatar(post.author_name)}" alt="" width="44" height="44" loading="lazy"></a>
      <div class="grow">
        <p class="name cut"><bdi>${post.author_name}</bdi> ${post.badge === 'azul' && seal}</p>
        <p class="meta cut">${cityName(post.city)} · ${fmtTime(post.created_at)}</p>
      </div>
    </header>
    ${announced(post) ?? html`${post.body && html`<p class="post-text">${textoRico(post.body)}</p>`}${post.sensitive.length ? covered(post) : media(post)}`}
    ${post.poll && pollResult(post.poll)}
    <footer class="post-actions">
      <span class="act" title="Visualizações">${icon('eye')}${fmtCount(post.views)}</span>
      <a class="act" href="/post/${post.id}" aria-label="Comentar">${icon('message-circle')}${post.comments > 0 && fmtCount(post.comments)}</a>
    </footer>
  </article>`;

/** The thing that a post announces: for sale, a professional, an event, a store or a creator. */
function announced({ market, professional, event, trazi_store: store, blg_creator: creator, body, image_r2_key }: Post) {
  if (market) return thing('market', 'shopping-bag', 'Viviz od Evoz', market.title, fmtPrice(market.price_cents), body, image_r2_key);
  if (professional)
    return thing('pros', 'briefcase', 'Profissional', professional.name, professional.title, professional.services_tags, image_r2_key);
  if (event) return thing('events', 'calendar-days', 'Evento', event.title, startTime(event.starts_at), event.place, null);
  if (store) return thing('rides', 'car', 'Trazi', store.name, store.category, body, image_r2_key);
  if (creator) return thing('videos', 'sparkles', 'Vezoruvaveru', creator.name, `@${creator.handle}`, creator.categories, null);
  return null;
}

const startTime = (ts: number) =>
  new Date(ts).toLocaleString('pt-BR', { day: '2-digit', month: 'short', hour: '2-digit', minute: '2-digit' });

const thing = (area: string, symbol: string, place: string, title: string, detail: string, more: string, picture: string | null) => html`
  <div class="card listing" data-area="${area}">
    ${picture && html`<img class="picture" src="${midiaUrl(picture)}" alt="" width="840" height="525" loading="lazy" decoding="async">`}
    <div class="about">
      <p class="meta"><span class="tag">${icon(symbol)}${place}</span></p>
      <h2>${title}</h2><p class="name">${detail}</p>
      ${more && more !== title && html`<p class="meta">${more}</p>`}
    </div>
  </div>`;

/** What its author marked as sensitive is seen by those who open it. */
const covered = (post: Post) => html`
  <details class="covered"><summary class="btn quiet wide">Conteúdo sensível: ver mesmo assim</summary>${media(post)}</details>`;

function media({ media_type, image_r2_key, images, video_poster }: Post): Markup | null {
  const key = midiaUrl(image_r2_key);
  if (media_type === 'audio') return html`<audio controls preload="none" src="${key}"></audio>`;
  if (media_type === 'video') {
    const poster = video_poster ? midiaUrl(video_poster) : `${key}?poster=1`;
    return html`<video class="clip" controls muted loop playsinline preload="none" src="${key}" poster="${poster}"></video>`;
  }
  const photos = images.length ? images.slice(0, 4) : image_r2_key ? [key] : [];
  if (!photos.length) return null;
  return html`<div class="photos">${photos.map((photo) => html`<img src="${photo}" alt="" width="840" height="560" loading="lazy" decoding="async">`)}</div>`;
}

const pollResult = ({ question, options, total }: Poll) => html`
  <div class="card poll">
    <h2>${question}</h2>
    ${options.map(
      ({ text, votes }) => html`
        <p class="poll-option"><progress value="${votes}" max="${total || 1}" aria-hidden="true"></progress><span>${text}</span><b>${Math.round((100 * votes) / (total || 1))}%</b></p>`,
    )}
    <p class="meta">${fmtCount(total)} votos</p>
  </div>`;
