import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { newPostRoutes } from './new-post';
import { stickerRoutes } from './stickers';
import { expireStories, storyRoutes } from './stories';
import { storyReactionRoutes } from './story-reactions';
import { storyStripRoutes } from './story-strip';

export const publishFeature: Feature = {
  routes: [newPostRoutes, stickerRoutes, storyRoutes, storyStripRoutes, storyReactionRoutes],
  jobs: [{ everyMs: MINUTE_MS, run: expireStories }],
  demo: () => import('./demo'),
};
