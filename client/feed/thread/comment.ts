import { urlFigurinha } from '../../publish';
import { fmtCount, fmtTime, textoRico } from '../../shell/format';
import { html, type Value } from '../../shell/html';
import { state } from '../../shell/state';
import { avatar, profileUrl } from '../../shell/ui/avatar';
import { badgeIco, icon } from '../../shell/ui/icon';
import type { Comment } from '../records';
import '../../shell/styles/comment.css';

interface BestAnswer {
  /** The answer that the author of the request chose. */
  best: boolean;
  /** Whether the reader may choose it. */
  mayChoose: boolean;
}

/** What somebody said, with what can be done about it. */
export function commentContent(comment: Comment, { best, mayChoose }: BestAnswer) {
  const { author_sub, author_name, author_picture, badge, created_at, body, sticker_key } = comment;
  return html`
    ${avatar(author_name, author_picture, { size: 'small' })}
    <div>
      <div class="comment-head"><p><a class="name" href="${profileUrl(author_sub)}"><bdi>${author_name}</bdi></a>${badgeIco(badge)} <span class="meta">· ${fmtTime(created_at)}</span> ${best && html`<span class="tag">★ Melhor resposta</span>`}</p>${mayChoose && button('best', best ? 'Remover destaque' : 'Melhor resposta')}</div>
      ${body && html`<p class="post-text">${textoRico(body)}</p>`}
      ${sticker_key && html`<img class="sticker" src="${urlFigurinha(sticker_key)}" alt="Figurinha" width="128" height="128" loading="lazy">`}
      <div class="comment-acoes">${actions(comment)}</div>
    </div>`;
}

const button = (action: string, name: Value) => html`<button class="act" data-on-comment="${action}">${name}</button>`;

function actions({ author_sub, sticker_key, my_comment_reaction, comment_likes, comment_views, comment_shares }: Comment) {
  const own = author_sub === state.user?.sub;
  return html`
    ${button('reply', 'Responder')}
    <button class="act" data-on-comment="like" aria-pressed="${my_comment_reaction === 'like'}"><span class="icon" role="img" aria-label="Curtir comentário">❤</span><span data-count>${comment_likes > 0 && comment_likes}</span></button>
    <span class="act" role="img" aria-label="${fmtCount(comment_views)} visualizações">${icon('eye')}<span class="comment-views-n">${fmtCount(comment_views)}</span></span>
    ${button('share', 'Compartilhar')}
    <span class="act comment-shares" ${!comment_shares && 'hidden'}>↗ ${fmtCount(comment_shares)}</span>
    ${sticker_key && !own && !sticker_key.startsWith('praca/') && button('adopt', 'Salvar figurinha')}
    ${sticker_key && button('sticker', 'Compartilhar figurinha')}`;
}
