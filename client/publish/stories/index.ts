import { onCity } from '../../shell/city';
import { $ } from '../../shell/dom/query';
import { onTap } from '../../shell/dom/taps';
import { onNavigation } from '../../shell/router';
import { state } from '../../shell/state';
import { loadStories, startPictures, startRefresh } from './strip';

// For the dating section, which changes what stands here.
export { loadStories } from './strip';

const loadViewer = () => import('./viewer');

export const closeStory = async () => (await loadViewer()).closeStory();

/** A photo can also be dropped on one's own. */
function startDrop(card: HTMLElement | null) {
  card?.addEventListener('dragover', (event) => event.preventDefault());
  card?.addEventListener('drop', async (event) => {
    event.preventDefault();
    const file = event.dataTransfer?.files[0];
    await (await import('./create')).onStoryFile(file);
  });
}

/** Fills the strip above the feed, and keeps it fresh. */
export function startStories() {
  const refresh = () => state.view === 'plaza' && loadStories();
  onNavigation(refresh);
  onCity(refresh);
  startPictures();
  startRefresh();
  startDrop($('#vovovo-minhas-fotos-card'));
  onTap('#vovovo-minhas-fotos-card button', async () => (await import('./create')).startStoryCreate);
  onTap('#stories-strip > button', async () => {
    const { openStory } = await loadViewer();
    return (card) => openStory(Number((card as HTMLButtonElement).value));
  });
  void refresh();
}
