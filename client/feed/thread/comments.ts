import { isRequest } from '../../../common/posts';
import { showSignInHint } from '../../shell/account/guest';
import { draftText } from '../../shell/device/draft';
import { $, must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { element, html, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { failureText, get, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { withBusyButton } from '../../shell/ui/busy-button';
import { retryBlock } from '../../shell/ui/retry';
import { showCount } from '../card/counts';
import { highlight } from '../card/highlight';
import type { Comment, CommentsOfPost, Post } from '../records';
import { commentActions } from './actions';
import { commentContent } from './comment';
import { commentForm, draftName } from './form';
import { addPage, type LoadedComments } from './pages';
import { registrarVisualizacoesComentarios } from './views';
import './thread.css';

/** The comments under a card. */
interface Thread extends LoadedComments {
  postId: number;
  box: HTMLElement;
  /** Aborts the load before, and gives the signal for a new one. */
  nextLoad(): AbortSignal;
}

/** A page nested more deeply than this would crash the tab. From here on, replies stand below what they answer. */
const MAX_DEPTH = 50;

const threads = new WeakMap<Element, Thread>();

const postOf = ({ postId }: Thread) => state.postsById.get(postId) as Post;
const statusOf = ({ box }: Thread) => must('[data-status]', box);

/** Opens the comments of a card, with the form below them. Their requests end with `signal`. */
export async function openComments(card: HTMLElement, signal?: AbortSignal) {
  const box = must('[data-comments]', card);
  const next = latest();
  const thread: Thread = { postId: Number(card.dataset.postId), box, nextLoad: () => next(signal) };
  threads.set(box, thread);
  box.id = 'comentarios'; // where "Comentar" on a card leads
  put(
    box,
    html`<p data-earlier></p><ul class="replies" aria-label="Comentários"></ul><div data-status><p class="loading">Carregando comentários…</p></div>`,
  );
  const [forMembers, forGuests] = isRequest(postOf(thread).kind)
    ? ['Responda à cidade…', 'Entre para responder…']
    : ['Escreva um comentário…', 'Entre para comentar…'];
  const placeholder = state.user ? forMembers : forGuests;
  box.append(commentForm({ postId: thread.postId, placeholder, onSent: (comment) => showSent(thread, comment) }));
  box.onclick = ({ target }) => handleTap(thread, target as Element);
  box.hidden = false;
  await loadComments(thread);
}

/** For a card whose post has changed: it may have another best answer. */
export function redrawComments(card: HTMLElement) {
  const thread = threads.get(must('[data-comments]', card));
  if (thread?.comments) drawComments(thread);
}

async function loadComments(thread: Thread) {
  const signal = thread.nextLoad();
  const first = !thread.comments;
  const linkedId = Number(new URLSearchParams(location.search).get('c'));
  try {
    await loadPage(thread, signal, linkedId ? `?c=${linkedId}` : '');
    const linked = commentElement(thread, linkedId);
    if (linked) highlight(linked, { scroll: first }); // later the screen belongs to the comment that was sent
  } catch (error) {
    // Comments that are on screen stay there.
    if (!signal.aborted && first) statusOf(thread).replaceChildren(retryBlock(failureText(error), () => loadComments(thread)));
  }
}

async function loadPage(thread: Thread, signal: AbortSignal, query: string) {
  const load = (query: string) => get<CommentsOfPost>(`/api/posts/${thread.postId}/comments${query}`, { signal });
  const page = await load(query);
  await addPage(thread, page, query.includes('cursor'), load);
  drawComments(thread);
  registrarVisualizacoesComentarios(thread.box, page.comments);
}

const commentElement = ({ box }: Thread, id: number) => $(`[data-comment-id="${id}"] > .comment`, box);

/**
 * Draws every comment inside the one that it answers. Elements that are there stay, so that nobody loses their place, the
 * focus or a reply that is half written.
 */
function drawComments(thread: Thread) {
  const { box, comments = [] } = thread;
  const post = postOf(thread);
  const mayChoose = isRequest(post.kind) && post.author_sub === state.user?.sub;
  const ids = new Set(comments.map(({ id }) => id));
  // What an answer belongs to may be among the earlier ones: until they are here, it stands for itself.
  const byParent = Map.groupBy(comments, ({ parent_id }) => (parent_id && ids.has(parent_id) ? parent_id : null));
  const drawn = new Map(
    Array.from(box.querySelectorAll<HTMLElement>('[data-comment-id]'), (item) => [Number(item.dataset.commentId), item]),
  );
  for (const [id, item] of drawn) if (!ids.has(id)) item.remove();
  /** The last comment drawn in each list. */
  const last = new Map<HTMLElement, HTMLElement>();

  // A stack, so the replies to a comment are drawn before the comment after it.
  const repliesTo = (parent: number | null, list: HTMLElement, depth: number) =>
    (byParent.get(parent) ?? []).map((comment) => ({ comment, list, depth })).reverse();
  const stack = repliesTo(null, must('.replies', box), 0);
  for (let next = stack.pop(); next; next = stack.pop()) {
    const { comment, list, depth } = next;
    const item = drawn.get(comment.id) ?? createItem(thread, comment);
    redraw(must(':scope > .comment', item), commentContent(comment, { best: comment.id === post.best_comment_id, mayChoose }));
    const place = last.has(list) ? last.get(list)?.nextElementSibling : list.firstElementChild;
    if (item !== place) list.insertBefore(item, place ?? null);
    last.set(list, item);
    stack.push(...repliesTo(comment.id, depth < MAX_DEPTH ? must(':scope > .replies', item) : list, depth + 1));
  }
  put(must('[data-earlier]', box), html`${thread.earlier && html`<button class="btn quiet small">Ver comentários anteriores</button>`}`);
  put(statusOf(thread), html`${!byParent.has(null) && html`<p class="meta">Nenhum comentário ainda. Comece a conversa.</p>`}`);
}

function createItem(thread: Thread, comment: Comment) {
  const item = element(html`<li data-comment-id="${comment.id}"><article class="comment"></article><ul class="replies"></ul></li>`);
  if (draftText(draftName(thread.postId, comment))) openReplyForm(thread, comment, item); // written before, and never sent
  return item;
}

function openReplyForm(thread: Thread, parent: Comment, item: HTMLElement) {
  const form = commentForm({
    postId: thread.postId,
    parent,
    placeholder: `Responder a ${parent.author_name}…`,
    onSent(reply) {
      // Who has sent a sticker may be in the middle of a sentence.
      if (!field.value) {
        form.remove();
        must('[data-on-comment="reply"]', item).focus({ preventScroll: true });
      }
      showSent(thread, reply);
    },
  });
  const field = must<HTMLTextAreaElement>('textarea', form);
  item.append(form);
  return field;
}

/** Shows at once, and on screen, what somebody has sent; then what others have written meanwhile. */
function showSent(thread: Thread, comment: Comment) {
  const { comments = [] } = thread;
  // One that was sent again, because the first reply got lost, may be there already.
  if (!comments.some(({ id }) => id === comment.id)) {
    marcarContagemComentarios(postOf(thread), 1);
    thread.comments = [...comments, comment];
    drawComments(thread);
  }
  commentElement(thread, comment.id)?.scrollIntoView({ block: 'nearest' });
  void loadComments(thread);
}

function marcarContagemComentarios(post: Post, delta: number) {
  post.comments = Math.max(0, post.comments + delta);
  showCount(post.id, 'comment', post.comments);
}

async function handleTap(thread: Thread, target: Element) {
  const earlier = target.closest<HTMLButtonElement>('[data-earlier] > button');
  if (earlier) return withBusyButton(earlier, () => loadPage(thread, thread.nextLoad(), `?cursor=${thread.earlier}`));
  const button = target.closest<HTMLButtonElement>('[data-on-comment]');
  const item = button?.closest<HTMLElement>('[data-comment-id]');
  const comment = thread.comments?.find(({ id }) => id === Number(item?.dataset.commentId));
  if (!button || !item || !comment) return;
  const action = button.dataset.onComment ?? '';
  if (action === 'reply') return toggleReplyForm(thread, comment, item);
  try {
    await commentActions.get(action)?.({ comment, post: postOf(thread), button, redraw: () => drawComments(thread) });
  } catch (error) {
    showError(error);
  }
}

function toggleReplyForm(thread: Thread, comment: Comment, item: HTMLElement) {
  const form = $(':scope > form', item);
  if (!state.user) return showSignInHint();
  if (form) return form.remove();
  const field = openReplyForm(thread, comment, item);
  field.focus();
  field.scrollIntoView({ block: 'nearest' }); // the focus alone leaves it under the bottom bar
}
