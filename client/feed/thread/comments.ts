import { showSignInHint } from '../../shell/account/guest';
import { draftText } from '../../shell/device/draft';
import { $ } from '../../shell/dom/query';
import { element, html, type Markup, put } from '../../shell/html';
import { api, failureText, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { showCount } from '../actions/cards';
import { highlight } from '../card/highlight';
import { MURAL } from '../card/kinds';
import type { Comment, Post } from '../records';
import { commentActs } from './actions';
import { commentContent } from './comment';
import { draftName, writingForm } from './form';
import { registrarVisualizacoesComentarios } from './views';
import './thread.css';

/** The conversation under a card. */
interface Thread {
  postId: number;
  box: HTMLElement;
  /** As the server told it last; none until it has. */
  comments?: Comment[];
  /** Grows with each request: a late answer knows that it is late. */
  asked: number;
}

const threads = new WeakMap<Element, Thread>();

const postOf = ({ postId }: Thread) => state.postsById.get(postId) as Post;
const isRequest = ({ kind }: Post) => Object.hasOwn(MURAL, kind);

/** Opens the conversation of a card, or draws it anew. What people are writing in it stays. */
export async function openComments(card: HTMLElement) {
  const box = $('[data-comments]', card) as HTMLElement;
  await load(threads.get(box) ?? begin(box, Number(card.dataset.postId)));
}

function begin(box: HTMLElement, postId: number) {
  const thread: Thread = { postId, box, asked: 0 };
  threads.set(box, thread);
  put(box, html`<ul class="replies" aria-label="Comentários"></ul><p class="meta" data-line></p>`);
  const words = isRequest(postOf(thread))
    ? ['Responda à cidade…', 'Entre para responder…']
    : ['Escreva um comentário…', 'Entre para comentar…'];
  const placeholder = words[state.user ? 0 : 1] as string;
  box.append(writingForm({ postId, placeholder, sent: (comment) => added(thread, comment) }));
  box.addEventListener('click', ({ target }) => tapped(thread, target as Element));
  box.hidden = false;
  say(thread, html`Carregando comentários…`);
  return thread;
}

async function load(thread: Thread) {
  const mine = ++thread.asked;
  try {
    const { comments } = await api<{ comments: Comment[] }>(`/api/posts/${thread.postId}/comments`);
    if (mine !== thread.asked || !thread.box.isConnected) return;
    thread.comments = comments;
    draw(thread);
    registrarVisualizacoesComentarios(thread.box, comments);
    const linked = $(`[data-comment-id="${Number(new URLSearchParams(location.search).get('c'))}"] > .comment`, thread.box);
    if (linked) highlight(linked);
  } catch (error) {
    // A conversation that is on screen stays there.
    if (mine === thread.asked && !thread.comments)
      say(thread, html`${failureText(error)} <button class="btn quiet small" data-on-comment="reload">Tentar de novo</button>`);
  }
}

/** The line between the conversation and the form. */
function say({ box }: Thread, words: Markup | null) {
  const line = $('[data-line]', box) as HTMLElement;
  line.hidden = !words;
  put(line, words ?? html``);
}

/** A page nested more deeply than a browser can bear would end the tab. From here on, answers stand below what they answer. */
const DEEPEST = 50;

/**
 * Draws every comment inside the one that it answers. Elements that are there stay, so that nobody loses their place, the
 * focus or an answer that is half written.
 */
function draw(thread: Thread) {
  const { box, comments = [] } = thread;
  const post = postOf(thread);
  const mayChoose = isRequest(post) && post.author_sub === state.user?.sub;
  const answersTo = Map.groupBy(comments, ({ parent_id }) => parent_id);
  const left = new Map(
    Array.from(box.querySelectorAll<HTMLElement>('[data-comment-id]'), (item) => [Number(item.dataset.commentId), item]),
  );

  // The last one is drawn next, so the answers to a comment come before the comment after it.
  const answers = (parent: number | null, list: HTMLElement, level: number) =>
    (answersTo.get(parent) ?? []).map((comment) => ({ comment, list, level })).reverse();
  const waiting = answers(null, $('.replies', box) as HTMLElement, 0);
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { comment, list, level } = next;
    const item = left.get(comment.id) ?? newItem(thread, comment);
    left.delete(comment.id);
    fill($(':scope > .comment', item) as HTMLElement, commentContent(comment, { best: comment.id === post.best_comment_id, mayChoose }));
    if (item.parentElement !== list) list.append(item);
    waiting.push(...answers(comment.id, level < DEEPEST ? ($(':scope > .replies', item) as HTMLElement) : list, level + 1));
  }
  for (const item of left.values()) item.remove();
  say(thread, answersTo.has(null) ? null : html`Nenhum comentário ainda. Comece a conversa.`);
}

function newItem(thread: Thread, comment: Comment) {
  const item = element(html`<li data-comment-id="${comment.id}"><article class="comment"></article><ul class="replies"></ul></li>`);
  if (draftText(draftName(thread.postId, comment))) openReply(thread, comment, item); // written before, and never sent
  return item;
}

const drawn = new WeakMap<Element, string>();

/** Writes only what has changed, and leaves the focus on the same button. */
function fill(place: HTMLElement, content: Markup) {
  if (drawn.get(place) === content.text) return;
  drawn.set(place, content.text);
  const focused = place.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset.onComment;
  put(place, content);
  if (focused) $(`[data-on-comment="${focused}"]`, place)?.focus();
}

function openReply(thread: Thread, comment: Comment, item: HTMLElement) {
  const form = writingForm({
    postId: thread.postId,
    answers: comment,
    placeholder: `Responder a ${comment.author_name}…`,
    sent(answer) {
      // Who has sent a sticker may be in the middle of a sentence.
      if (!field.value) {
        form.remove();
        $('[data-on-comment="reply"]', item)?.focus({ preventScroll: true });
      }
      added(thread, answer);
    },
  });
  const field = $<HTMLTextAreaElement>('textarea', form) as HTMLTextAreaElement;
  item.append(form);
  return field;
}

/** Shows at once what somebody has sent; others may have written meanwhile. */
function added(thread: Thread, comment: Comment) {
  const { comments = [] } = thread;
  // One that was sent again, because the first answer got lost, may be there already.
  if (!comments.some(({ id }) => id === comment.id)) {
    marcarContagemComentarios(postOf(thread), 1);
    thread.comments = [...comments, comment];
    draw(thread);
  }
  void load(thread);
}

function marcarContagemComentarios(post: Post, delta: number) {
  post.comments = Math.max(0, post.comments + delta);
  showCount(post.id, 'comment', post.comments);
}

async function tapped(thread: Thread, target: Element) {
  const button = target.closest<HTMLButtonElement>('[data-on-comment]');
  const act = button?.dataset.onComment;
  if (!button || !act) return;
  if (act === 'reload') return load(thread);
  const item = button.closest('[data-comment-id]') as HTMLElement;
  const comment = thread.comments?.find(({ id }) => id === Number(item.dataset.commentId));
  if (!comment) return;
  if (act === 'reply') {
    const form = $(':scope > form', item);
    if (!state.user) void showSignInHint();
    else if (form) form.remove();
    else openReply(thread, comment, item).focus();
    return;
  }
  try {
    await commentActs.get(act)?.({ comment, post: postOf(thread), button, redraw: () => draw(thread) });
  } catch (error) {
    showError(error);
  }
}
