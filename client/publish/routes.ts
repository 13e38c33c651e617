import type { Feature } from '../shell/feature';
import { state } from '../shell/state';
import { loadComposer, startComposer } from './start';

/** The field at the top of the feed is part of the first screen; all that it grows into comes later. */
export const publish: Feature = {
  start: startComposer,
  taps: {
    '#my-photos-tile': async () => (await import('./stories/my-photos')).openMyPhotos,
  },
  deferred: [async () => (await import('./stories')).startStories(), () => state.user && loadComposer()],
};
