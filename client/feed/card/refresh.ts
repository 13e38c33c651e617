import { must } from '../../shell/dom/query';
import { get } from '../../shell/request';
import { playerPositions, restorePlayerPositions } from '../media/positions';
import type { Post } from '../records';
import { guardarPostNaMemoria, renderPost } from '.';
import { cardsOf } from './counts';
import { bindPolls } from './poll';

/** Draws the cards of a post anew from the server. */
export async function refreshPost(id: number, options?: Parameters<typeof get>[1]) {
  const { post } = await get<{ post: Post }>(`/api/posts/${id}`, options);
  guardarPostNaMemoria(post);
  for (const card of cardsOf(id)) replaceCard(card, post);
}

/** Replaces a card by one drawn from `post`. Its comments move over, with what is being written there, and so does the focus. */
export function replaceCard(card: HTMLElement, post: Post) {
  const focused = card.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  const fresh = renderPost(post);
  fresh.className = card.className;
  if (card.matches('.thread-card')) markThreadCard(fresh);
  must('[data-comments]', fresh).replaceWith(must('[data-comments]', card));
  restorePlayerPositions(fresh, playerPositions(card));
  card.replaceWith(fresh);
  bindPolls(fresh);
  const counterpart = fresh.contains(focused) ? focused : fresh.querySelector<HTMLElement>(`[data-do="${focused?.dataset.do}"]`);
  counterpart?.focus({ preventScroll: true });
  return fresh;
}

/** On its own page a card has its comments open: screen readers and the keyboard reach the field without the button. */
export function markThreadCard(card: HTMLElement) {
  card.classList.add('thread-card');
  Object.assign(must('[data-do="comment"]', card), { ariaHidden: 'true', tabIndex: -1 });
}
