import { fmtCount, fmtTime, gerarAvatar, midiaUrl, textoRico } from '../shell/helpers';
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
    ${post.body && html`<p class="post-text">${textoRico(post.body)}</p>`}
    ${media(post)}
    ${post.poll && pollResult(post.poll)}
    <footer class="post-actions">
      <span class="act" title="Visualizações">${icon('eye')}${fmtCount(post.views)}</span>
      <a class="act" href="/post/${post.id}" aria-label="Comentar">${icon('message-circle')}${post.comments > 0 && fmtCount(post.comments)}</a>
    </footer>
  </article>`;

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
