import { must } from '../../shell/dom/query';
import { runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import { redrawTimes } from '../card/time';
import { hasNewerPosts, loadFeed } from '.';

/** Tells who comes back to an open feed that there is more to read. What they see stays until they ask for it. */
export function initFeedNovosPosts() {
  const pill = must('#feed-novos-posts');
  const lookForNewer = async () => {
    redrawTimes();
    if (await hasNewerPosts()) pill.hidden = false;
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
