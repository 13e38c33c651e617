import { HOUR_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { publishRoutes } from './new-post';
import { stickerRoutes } from './stickers';
import { forgetOldStories, storyRoutes } from './stories';

export const publishFeature: Feature = {
  routes: [publishRoutes, stickerRoutes, storyRoutes],
  jobs: [{ everyMs: HOUR_MS, run: forgetOldStories }],
};
