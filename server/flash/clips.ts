import { and, eq, type SQL } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Post } from '../../client/feed/records';
import type { FlashClip } from '../../client/flash/records';
import { anybody, currentUser } from '../accounts/access';
import { paginate } from '../core/paging';
import { listPosts, postsFor } from '../feed/posts';
import { posts } from '../feed/schema';
import { mediaAddress } from '../media/media';

const asClip = ({ views, ...post }: Post): FlashClip => ({
  ...post,
  post_id: post.id,
  title: 'Rivir',
  caption: post.body,
  video: mediaAddress(post.image_r2_key ?? ''),
  largura: post.media_width,
  altura: post.media_height,
  vertical: (post.media_height ?? 1) >= (post.media_width ?? 0),
  visualizacoes: views,
});

/** The short videos: every post with a clip. `post` names one that comes first. */
export const flashRoutes = new Hono().get('/api/flash', anybody, (c) => {
  const viewer = currentUser(c);
  const listClips = (where: SQL | undefined, limit: number) =>
    listPosts(viewer, { city: c.req.query('city'), where: and(eq(posts.media_type, 'video'), where), limit });
  const { page, nextCursor } = paginate(c, posts.id, listClips, { cursor: c.req.query('page') });
  const firstId = Number(c.req.query('post'));
  const first = firstId ? listClips(eq(posts.id, firstId), 1) : [];
  const shown = [...first, ...page.filter(({ id }) => id !== firstId)];
  return c.json<{ flashes: FlashClip[]; nextCursor: string | null }>({ flashes: postsFor(viewer, shown).map(asClip), nextCursor });
});
