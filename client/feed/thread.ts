import { keepDraft } from '../shell/draft';
import { $, fmtTime, gerarAvatar, textoRico } from '../shell/helpers';
import { html, type Markup, put } from '../shell/html';
import { icon } from '../shell/icon';
import { api, explain, failureText } from '../shell/request';
import { goBack } from '../shell/router';
import { state } from '../shell/state';
import { renderPost } from './card';
import { bindPolls } from './poll';
import type { Comment, Post } from './post';

const view = $('#view-post') as HTMLElement;
let opened = 0;

view.addEventListener('click', ({ target }) => {
  if ((target as Element).closest('#thread-back')) goBack();
});

/** The page of one post, with its conversation below. */
export async function abrirPublicacao(id: number) {
  const known = state.postsById.get(id);
  put(view, frame(html`<p class="loading">Carregando publicação…</p>`));
  if (known) showCard(known);
  await drawThread(id);
}

async function drawThread(id: number) {
  const mine = ++opened;
  try {
    const [{ post }, { comments }] = await Promise.all([
      api<{ post: Post }>(`/api/posts/${id}`),
      api<{ comments: Comment[] }>(`/api/posts/${id}/comments`),
    ]);
    if (mine !== opened) return;
    put(view, frame(thread(comments)));
    showCard(post);
    startForm(id);
  } catch (error) {
    if (mine === opened)
      put(view, frame(html`<p class="empty">${failureText(error)} <a class="btn quiet" href="/">Voltar à Zazur</a></p>`));
  }
}

function showCard(post: Post) {
  const card = renderPost(post);
  $('.loading', view)?.remove();
  $('.paper', view)?.prepend(card);
  bindPolls(card);
}

const frame = (content: Markup) => html`
  <header class="view-head">
    <button class="icon-btn" id="thread-back" aria-label="Voltar">${icon('arrow-left')}</button>
    <div><h1>Publicação</h1><p class="meta">Comentários e respostas</p></div>
  </header>
  <div class="paper">${content}</div>`;

/** Answers stand below what they answer. */
function thread(comments: Comment[]) {
  const below = (parent: number | null): Markup[] =>
    comments
      .filter(({ parent_id }) => parent_id === parent)
      .map((comment) => html`<li>${commentRow(comment)}<ul>${below(comment.id)}</ul></li>`);
  return html`
    <section class="thread" aria-label="Comentários">
      ${comments.length ? html`<ul>${below(null)}</ul>` : html`<p class="meta">Nenhum comentário ainda. Comece a conversa.</p>`}
      <form class="write">
        <textarea name="body" aria-label="Seu comentário" maxlength="2000" rows="1" ${state.user ? '' : 'disabled'} placeholder="${state.user ? 'Escreva um comentário…' : 'Entre para comentar…'}"></textarea>
        <button class="btn" ${state.user ? '' : 'disabled'}>Enviar</button>
      </form>
    </section>`;
}

const commentRow = ({ id, author_name, author_picture, created_at, body }: Comment) => html`
  <article class="comment" data-comment-id="${id}">
    <span class="avatar small"><img src="${author_picture || gerarAvatar(author_name)}" alt="" width="32" height="32"></span>
    <div><p><b><bdi>${author_name}</bdi></b> <span class="meta">${fmtTime(created_at)}</span></p><p>${textoRico(body)}</p></div>
  </article>`;

function startForm(id: number) {
  const form = $<HTMLFormElement>('form', view) as HTMLFormElement;
  const field = $<HTMLTextAreaElement>('textarea', form) as HTMLTextAreaElement;
  const button = $<HTMLButtonElement>('button', form) as HTMLButtonElement;
  const draft = keepDraft(field, `comment-${id}`);
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    if (!field.value.trim()) return field.focus();
    field.readOnly = button.disabled = true;
    try {
      const reply = await api(`/api/posts/${id}/comments`, {
        method: 'POST',
        body: JSON.stringify({ body: field.value, parentId: null }),
        key: draft.key,
      });
      if (reply.unauthorized) throw new Error('Sua sessão terminou. Entre de novo para comentar.');
      draft.drop();
      await drawThread(id); // in place, so that the reader stays where they are
    } catch (error) {
      explain(error);
      field.readOnly = button.disabled = false;
    }
  });
}
