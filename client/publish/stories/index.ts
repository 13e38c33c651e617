import { onCity } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { onTap } from '../../shell/dom/taps';
import { onNavigation } from '../../shell/router';
import { state } from '../../shell/state';
import { acceptDrops, showLetterOnError } from './pictures';
import { loadStories, startRefresh } from './strip';

// For the dating section, which changes what stands here.
export { loadStories } from './strip';

const loadViewer = () => import('./viewer');

export const closeStory = async () => (await loadViewer()).closeStory();

/** Fills the strip above the feed, and keeps it fresh. */
export function startStories() {
  const refresh = () => state.view === 'plaza' && loadStories();
  onNavigation(refresh);
  onCity(refresh);
  showLetterOnError(must('#stories'));
  startRefresh();
  acceptDrops(must('#my-photos-tile'), async (file) => (await import('./create')).onStoryFile(file));
  onTap('#stories-strip > button', async () => {
    const { openStory } = await loadViewer();
    return (card) => openStory(Number((card as HTMLButtonElement).value));
  });
  void refresh();
}
