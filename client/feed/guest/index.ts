/** Whether this guest chose to read on, until the page is loaded anew. */
let guestFeedLiberado = false;

const MAX_GUEST_POSTS = 8;

/**
 * How many posts the feed shows before it asks to join. Until the session has answered nobody counts as a guest: draw no
 * more than the first screen before that, or a guest sees posts go.
 */
export const postsBeforeWall = () => (document.body.classList.contains('guest') && !guestFeedLiberado ? MAX_GUEST_POSTS : Infinity);

/** Ends a guest's feed with an invitation; `more` loads the next posts for those who read on without. Its place under the list is then taken. */
export async function renderSoftWallPraca(feed: HTMLElement, more: () => unknown) {
  const { showWall } = await import('./wall');
  showWall(feed, () => {
    guestFeedLiberado = true;
    return more();
  });
}
