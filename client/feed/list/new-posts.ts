import { MINUTE_MS } from '../../../common/time';
import { must } from '../../shell/dom/query';
import { poll } from '../../shell/net/poll';
import { runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import { redrawTimes } from '../card/time';
import { hasNewerPosts, loadFeed } from '.';

/** Tells who comes back to an open feed that there is more to read. What they see stays until they ask for it. */
export function initFeedNovosPosts() {
  const [list, pill] = [must('#feed'), must('#feed-novos-posts')];
  poll(redrawTimes, { everyMs: MINUTE_MS, immediate: false });
  const lookForNewer = async () => {
    if (!(await hasNewerPosts())) return;
    const { top } = list.getBoundingClientRect();
    pill.hidden = false;
    scrollBy({ top: list.getBoundingClientRect().top - top, behavior: 'instant' }); // its room comes from above: no post moves
  };
  pill.addEventListener('click', () => {
    scrollTo({ top: 0, behavior: 'smooth' });
    void loadFeed(true);
  });
  document.addEventListener('visibilitychange', () => !document.hidden && state.view === 'plaza' && runIsolated(lookForNewer));
  document.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('a[href="/"]:not(#nav-publish)')) runIsolated(lookForNewer);
  });
}
