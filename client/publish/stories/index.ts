import { onCity } from '../../shell/city';
import { onNavigation } from '../../shell/router';
import { state } from '../../shell/state';
import { onTap } from '../../shell/taps';
import { loadStories, startPictures, startRefresh } from './strip';

export { loadStories } from './strip';

const loadViewer = () => import('./viewer');

export const closeStory = async () => (await loadViewer()).closeStory();

/** Fills the strip above the feed, and keeps it fresh. */
export function startStories() {
  const refresh = () => state.view === 'plaza' && loadStories();
  onNavigation(refresh);
  onCity(refresh);
  startPictures();
  startRefresh();
  onTap('#vovovo-minhas-fotos-card button', async () => (await import('./create')).startStoryCreate);
  onTap('#stories-strip > button', async () => {
    const { openStory } = await loadViewer();
    return (card) => openStory(Number((card as HTMLButtonElement).value));
  });
  void refresh();
}
