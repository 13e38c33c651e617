import { state } from '../../shell/state';
import { removeCard } from '../card/focus';
import { refillFeed } from '.';

/** Takes somebody's posts out of the feed, and what others have shared of them. */
export function removeAuthor(sub: string) {
  for (const card of document.querySelectorAll<HTMLElement>('#feed :is([data-post-id], [data-emptied])')) {
    const post = state.postsById.get(Number(card.dataset.postId ?? card.dataset.emptied));
    if (post?.author_sub === sub || post?.original?.author_sub === sub) removeCard(card);
  }
  return refillFeed();
}
