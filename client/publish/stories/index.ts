/*
 * Keeps the strip of stories filled and connects it to the viewer and to posting. One refresh
 * function serves navigation, city changes, hidden accounts and a 45-second poll, and it loads
 * nothing outside the plaza view. The viewer and the creation code are imported when a tap or a
 * drop needs them.
 */
import { onHidden } from '../../shell/account/hidden';
import { onCity } from '../../shell/city';
import { acceptDrops } from '../../shell/dom/drops';
import { must } from '../../shell/dom/query';
import { onTap } from '../../shell/dom/taps';
import { poll } from '../../shell/net/poll';
import { onNavigation } from '../../shell/router';
import { state } from '../../shell/state';
import { showLetterOnError } from './pictures';
import { loadStories } from './strip';

const REFRESH_MS = 45_000;

/** Fills the strip above the feed, and keeps it fresh while the feed is shown. */
export function startStories() {
  const refresh = () => state.view === 'plaza' && loadStories();
  onNavigation(refresh);
  onCity(refresh);
  onHidden(refresh);
  poll(refresh, { everyMs: REFRESH_MS });
  showLetterOnError(must('#stories'));
  acceptDrops(must('#my-photos-tile'), async (file) => (await import('./create')).onStoryFile(file));
  // `data-group` is text, while openStory takes the group's position in `stories.groups` as a
  // number.
  onTap('#stories-strip > button', async () => {
    const { openStory } = await import('./viewer');
    return (card) => openStory(Number(card.dataset.group));
  });
}
