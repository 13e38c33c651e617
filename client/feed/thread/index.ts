import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api, failureText, RequestFailure } from '../../shell/request';
import { goBack } from '../../shell/router';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import { showCount } from '../actions/cards';
import { renderPost } from '../card';
import { bindPolls } from '../card/poll';
import { markThreadCard, replaceCard } from '../card/refresh';
import type { Post } from '../records';
import { openComments } from './comments';

const view = $('#view-post') as HTMLElement;
put(
  view,
  html`
  <header class="view-head">
    <button class="icon-btn" id="thread-back" aria-label="Voltar">${icon('arrow-left')}</button>
    <div class="grow"><h1>Publicação</h1><p class="meta">Comentários e respostas</p></div>
    <a class="btn quiet small" href="/">Zazur</a>
  </header>
  <div class="paper" id="post-thread"></div>
  <p class="paper empty" id="post-thread-vazio" hidden></p>`,
);
const thread = $('#post-thread') as HTMLElement;
const notice = $('#post-thread-vazio') as HTMLElement;
let opened = 0;

view.addEventListener('click', (event) => {
  const target = event.target as Element;
  if (target.closest('#thread-back')) goBack();
  if (target.closest('#thread-again')) void abrirPublicacao(Number(location.pathname.split('/')[2]));
  if (target.closest('[data-do="comment"]')) {
    event.preventDefault(); // the conversation is open already
    $('.comment-form textarea', thread)?.focus();
  }
});

/** The page of one post, with its whole conversation below. */
export async function abrirPublicacao(id: number) {
  const mine = ++opened;
  notice.hidden = true;
  if (!id) return tell('Publicação não encontrada.');
  const known = state.postsById.get(id);
  if (!known) put(thread, html`<p class="loading">Carregando publicação…</p>`);
  let conversation = known && showCard(known);
  try {
    const { post } = await api<{ post: Post }>(`/api/posts/${id}`);
    if (mine !== opened) return;
    const card = known && $('.thread-card', thread);
    if (card && content(known) !== content(post)) conversation = openComments(replaceCard(card, post));
    Object.assign(known ?? {}, post);
    showCount(id, 'like', post.likes);
    showCount(id, 'comment', post.comments);
    await (conversation ?? showCard(post));
  } catch (error) {
    if (mine !== opened) return;
    if (error instanceof RequestFailure && error.status === 404) tell('Publicação não encontrada.');
    else if (!known) tell(failureText(error), true);
    // What was known of it stays on screen; the conversation tells that it could not be loaded.
  }
}

/** What a card is drawn from, but for its numbers: drawing it again for those would make its photos blink. */
const content = ({ views, likes, comments, ...rest }: Post) => JSON.stringify(rest);

function showCard(post: Post) {
  const card = renderPost(post);
  markThreadCard(card);
  thread.replaceChildren(card);
  bindPolls(card);
  return openComments(card);
}

function tell(text: string, again = false) {
  thread.replaceChildren();
  put(notice, html`${text} ${again && html`<button class="btn quiet" id="thread-again">Tentar de novo</button>`}`);
  notice.hidden = false;
}
