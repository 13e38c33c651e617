import type { ClipOptions } from './recorder/sheet';

/** What other features may call. */

/**
 * Opens the recorder's sheet with a ready video, for its author to publish. It closes with the view: go where the person
 * shall be afterwards first.
 */
export const flashBridge = {
  abrir: async (video: Blob, options?: ClipOptions) => (await import('./recorder')).abrirVideo(video, options),
};
