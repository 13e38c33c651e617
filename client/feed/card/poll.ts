import { showSignInHint } from '../../shell/account/guest';
import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, put } from '../../shell/html';
import { api, showError } from '../../shell/request';
import { state } from '../../shell/state';
import type { Poll, Post, VoteReply } from '../records';

/** A vote on a card; `bindPolls` makes its buttons work. */
export const renderPoll = ({ poll }: Post) => poll && html`<div class="card poll" data-q="${poll.question}">${pollContent(poll)}</div>`;

const pollContent = (poll: Poll) => html`
  <h2>${poll.question}</h2>
  ${pollOptionsHtml(poll)}
  <p class="meta">${fmtCount(poll.total)} votos${poll.my_option === null && ' · toque para votar'}</p>`;

export const pollOptionsHtml = ({ id: poll, options, total, my_option }: Poll) =>
  html`${options.map(
    ({ id, text, votes }) => html`
    <button class="poll-option" data-poll="${poll}" data-opt="${id}" aria-pressed="${id === my_option}"><progress value="${votes}" max="${total || 1}" aria-hidden="true"></progress><span>${id === my_option && '✅ '}${text}</span><b>${total ? Math.round((100 * votes) / total) : 0}%</b></button>`,
  )}`;

/** Lets people vote on the cards inside `root`; whoever draws cards calls it. */
export function bindPolls(root: ParentNode) {
  for (const button of root.querySelectorAll<HTMLElement>('[data-opt]')) button.onclick = () => votePoll(button);
}

/** The latest vote in each poll: who taps twice means the second. */
const latest = new Map<number, string>();

export async function votePoll(button: HTMLElement) {
  const [id, option] = [Number(button.dataset.poll), Number(button.dataset.opt)];
  if (!state.user) return showSignInHint();
  const key = crypto.randomUUID();
  latest.set(id, key);
  const before = $(`[data-poll="${id}"][aria-pressed="true"]`)?.dataset.opt;
  mark(id, option);
  try {
    const reply = await api<VoteReply>(`/api/polls/${id}/vote`, { method: 'POST', body: JSON.stringify({ optionId: option }), key });
    if (latest.get(id) !== key) return;
    if (reply.unauthorized) {
      mark(id, Number(before));
      showSignInHint();
    } else redraw(id, reply);
  } catch (error) {
    if (latest.get(id) === key) mark(id, Number(before));
    showError(error);
  }
}

/** Shows at once what was chosen; the figures follow with the answer. */
function mark(poll: number, option: number) {
  for (const button of document.querySelectorAll<HTMLElement>(`[data-poll="${poll}"]`)) {
    button.ariaPressed = String(Number(button.dataset.opt) === option);
  }
}

/** The same post may be on several cards: in the feed, and on its own page. */
function redraw(id: number, { options, total, myOption }: VoteReply) {
  const cards = new Set(Array.from(document.querySelectorAll(`[data-poll="${id}"]`), (button) => button.closest<HTMLElement>('.poll')));
  for (const card of cards) {
    if (!card) continue;
    const poll = { id, question: card.dataset.q ?? '', options, total, my_option: myOption };
    const focused = card.contains(document.activeElement);
    put(card, pollContent(poll));
    bindPolls(card);
    if (focused) $(`[data-opt="${myOption}"]`, card)?.focus();
    const post = state.postsById.get(Number(card.closest<HTMLElement>('[data-post-id]')?.dataset.postId));
    if (post) post.poll = poll;
  }
}
