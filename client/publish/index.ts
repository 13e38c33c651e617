/** What other features may call: the panel of emoji and stickers, and the stories above the feed. */
export * from './panel';

export const loadStories = async () => (await import('./stories/strip')).loadStories();
export const createLiveCamera = async (...options: Parameters<typeof import('./camera')['createLiveCamera']>) =>
  (await import('./camera')).createLiveCamera(...options);
