import { $ } from '../../shell/dom/query';
import { api } from '../../shell/request';
import type { Post } from '../records';
import { guardarPostNaMemoria, renderPost } from '.';
import { bindPolls } from './poll';

/** Draws the cards of a post anew from the server. */
export async function refreshPost(id: number) {
  const { post } = await api<{ post: Post }>(`/api/posts/${id}`);
  guardarPostNaMemoria(post);
  for (const card of document.querySelectorAll<HTMLElement>(`[data-post-id="${id}"]`)) replaceCard(card, post);
}

/** Puts a card with what is known now in the place of an older one. Its open conversation moves over, with what is being written there. */
export function replaceCard(card: HTMLElement, post: Post) {
  const focused = document.activeElement as HTMLElement | null;
  const fresh = renderPost(post);
  fresh.className = card.className;
  if (card.matches('.thread-card')) markThreadCard(fresh);
  $('[data-comments]', fresh)?.replaceWith($('[data-comments]', card) as HTMLElement);
  card.replaceWith(fresh);
  bindPolls(fresh);
  if (fresh.contains(focused)) focused?.focus({ preventScroll: true });
  return fresh;
}

/** On its own page a card has its conversation open, so its button has nothing to say to who listens. */
export function markThreadCard(card: HTMLElement) {
  card.classList.add('thread-card');
  const button = $('[data-do="comment"]', card) as HTMLElement;
  button.ariaHidden = 'true';
  button.tabIndex = -1;
}
