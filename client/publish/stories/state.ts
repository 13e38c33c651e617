import type { Story, StoryGroup } from '../records';

/** What strip, viewer and creation share. */
export const stories = {
  /** As the strip shows them. They stay the same while the viewer is open. */
  groups: [] as StoryGroup[],
  /** The user's active stories; null until the server has listed them. A failed refresh keeps the last list. */
  myPhotos: null as Story[] | null,
  /** What the viewer shows: the group, and the item in it. */
  gi: 0,
  ii: 0,
  /** Runs the viewer's bar and its time. */
  timer: undefined as Animation | undefined,
  /** Grows with each drawing, opening and closing of the viewer: what comes late knows that it is late. */
  seq: 0,
  /** What was looked at since the page was loaded, by its id. */
  seen: new Set<Story['id']>(),
  /** The story that is being made. */
  file: null as File | null,
  previewUrl: '',
};

/** A video has a still picture, too. */
export const stillOf = ({ media, media_type }: Story) => (media_type === 'video' ? `${media}?poster=1` : media);
