import type { Story, StoryGroup } from '../records';

/** The state that strip, viewer and creation share. */
export const stories = {
  /** In the strip's order. Not reloaded while the viewer is open. */
  groups: [] as StoryGroup[],
  /** The user's active stories. A failed refresh keeps the last list. */
  myPhotos: 'loading' as Story[] | 'loading' | 'failed',
  /** The indexes of the group and the item in the viewer. */
  gi: 0,
  ii: 0,
  /** The animation of the progress bar; the viewer moves on when it finishes. */
  timer: undefined as Animation | undefined,
  /** Raised by each drawing and closing of the viewer, so that late media events are ignored. */
  seq: 0,
  /** The ids viewed since the page was loaded. */
  seen: new Set<Story['id']>(),
  /** The story being created. */
  file: null as File | null,
  previewUrl: '',
};

/** The address of a story's picture, or of its video's poster. */
export const thumbnailUrl = ({ media, media_type }: Story) => (media_type === 'video' ? `${media}?poster=1` : media);
