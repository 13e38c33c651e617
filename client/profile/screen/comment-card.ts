import { quotedPost } from '../../feed';
import { urlFigurinha } from '../../publish';
import { fmtCount, fmtTime, textoRico } from '../../shell/format';
import { element, html, type Markup } from '../../shell/html';
import { avatar, face } from '../../shell/ui/avatar';
import { icon } from '../../shell/ui/icon';
import type { ComentarioPerfil } from '../records';
import { perfil } from './state';

/** What somebody said about a publication, with what they answered or spoke of. */
export function renderComentarioPerfil(item: ComentarioPerfil) {
  const { tipo, body, sticker_key, comment_id, created_at, post, parent, metricas } = item;
  const isShare = tipo === 'compartilhamento';
  const quoted = isShare ? post.original : post;
  const page = `/post/${quoted?.id ?? post.id}`;
  const link = comment_id ? `${page}?c=${comment_id}` : page;
  const { name = 'Você', username, picture = null } = perfil.data?.profile ?? {};
  const said = html`
    ${body && html`<p class="post-text">${textoRico(body)}</p>`}
    ${sticker_key && html`<img class="sticker" src="${urlFigurinha(sticker_key)}" alt="Figurinha" width="128" height="128" loading="lazy">`}`;
  return element(html`
    <article class="card-post post remark">
      <header class="post-head">
        ${avatar(name, picture)}
        <div class="grow">
          <p class="byline"><b class="name cut"><bdi>${name}</bdi></b><span class="meta cut">${username && `@${username}`}</span></p>
          <p class="meta">${action(item)} · ${fmtTime(created_at)}</p>
        </div>
      </header>
      ${parent ? html`${answered(parent, page)}${said}` : html`${said}${quotedPost(quoted, { label: 'Ver publicação ↗', href: link, withText: isShare })}`}
      <footer class="post-actions" role="group" aria-label="Engajamento">
        ${counter('Curtidas no comentário', html`<span>❤</span>`, metricas.curtidas)}
        ${counter('Visualizações do comentário', icon('eye'), metricas.views)}
        ${counter('Compartilhamentos do comentário', html`<span>↗</span>`, metricas.shares)}
        ${counter('Respostas recebidas', icon('message-circle'), metricas.respostas)}
        <span class="gap"></span>
        <a class="act link" href="${link}">Abrir conversa ↗</a>
      </footer>
    </article>`);
}

function action({ tipo, parent }: ComentarioPerfil) {
  if (tipo === 'compartilhamento') return 'compartilhou com um comentário';
  if (!parent) return 'comentou nesta publicação';
  return html`respondendo a <bdi>${parent.author_username ? `@${parent.author_username}` : parent.author_name || 'um comentário'}</bdi>`;
}

const answered = (parent: NonNullable<ComentarioPerfil['parent']>, page: string) => html`
  <div class="card quoted">
    <p class="meta">
      <span class="avatar">${face(parent.author_name, parent.author_picture, 26)}</span>
      <span class="cut"><b class="name"><bdi>${parent.author_name || 'Alguém'}</bdi></b> ${parent.author_username && `@${parent.author_username}`} ${fmtTime(parent.created_at)}</span>
      <a class="link" href="${page}?c=${parent.id}" aria-label="Ver comentário ↗: abrir a conversa">Ver comentário ↗</a>
    </p>
    ${parent.body && html`<p class="post-text">${textoRico(parent.body)}</p>`}
  </div>`;

const counter = (title: string, sign: Markup, count: number) =>
  html`<span class="act" role="img" title="${title}" aria-label="${title}: ${fmtCount(count)}">${sign}${fmtCount(count)}</span>`;
