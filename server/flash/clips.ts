import { Hono } from 'hono';
import type { FlashClip } from '../../client/flash/records';
import { type Account, currentUser } from '../accounts/accounts';
import { shownIn } from '../accounts/cities';
import { isBlockedPair } from '../accounts/people';
import { pageOf } from '../core/fields';
import { type PostRecord, postFor, posts } from '../feed/posts';
import { media, mediaAddress } from '../media/media';

function clipFor(viewer: Account | undefined, record: PostRecord): FlashClip {
  const key = record.image_r2_key ?? '';
  const { width = null, height = null } = media.get(key) ?? {};
  const { views, ...post } = postFor(viewer, record);
  return {
    ...post,
    post_id: post.id,
    title: 'Rivir',
    caption: post.body,
    video: mediaAddress(key),
    largura: width,
    altura: height,
    vertical: (height ?? 1) >= (width ?? 0),
    visualizacoes: views,
  };
}

/** The short videos: every post with a clip. `post` names one that comes first. */
export const flashRoutes = new Hono().get('/api/flash', (c) => {
  const viewer = currentUser(c);
  const clips = posts.filter(
    ({ media_type, city, author_sub }) =>
      media_type === 'video' && shownIn(c.req.query('city'), city) && !isBlockedPair(viewer?.id, author_sub),
  );
  const { page, nextCursor } = pageOf(c, clips, c.req.query('page'));
  const chosen = clips.find(({ id }) => id === Number(c.req.query('post')));
  const shown = chosen ? [chosen, ...page.filter((clip) => clip !== chosen)] : page;
  return c.json({ flashes: shown.map((clip) => clipFor(viewer, clip)), nextCursor });
});
