import type { Feature } from '../shell/feature';
import { forMembers } from '../shell/session';
import { loadComposer, startComposer } from './start';

/** The closed composer and the strip's first tile are part of the first screen; the rest is loaded later. */
export const publish: Feature = {
  start: startComposer,
  taps: {
    '#my-photos-tile': async () => (await import('./stories/my-photos')).openMyPhotos,
  },
  deferred: [async () => (await import('./stories')).startStories(), () => forMembers(loadComposer)],
};
