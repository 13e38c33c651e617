import { Hono } from 'hono';
import type { FeedPage } from '../client/feed/post';
import { whoAsks } from './accounts';
import { pageSize } from './fields';
import { postFor, postOr404, posts } from './posts';

export const feedRoutes = new Hono()
  .get('/api/feed', (c) => {
    const city = c.req.query('city') || 'todas';
    const viewer = whoAsks(c);
    if (city === 'seguindo' && !viewer) return c.json<FeedPage>({ posts: [], nextCursor: null, requiresLogin: true });
    const limit = pageSize(c);
    // The cursor is the last post of the page before, so what is published meanwhile neither repeats nor hides anything.
    const before = Number(c.req.query('cursor')) || Number.POSITIVE_INFINITY;
    const found = posts
      .filter((post) => post.id < before && (city === 'todas' || post.city === city || post.city === 'todas'))
      .slice(-limit - 1)
      .reverse();
    const page = found.slice(0, limit);
    return c.json<FeedPage>({
      posts: page.map((post) => postFor(viewer, post)),
      nextCursor: found.length > limit ? String(page.at(-1)?.id) : null,
    });
  })

  .get('/api/posts/:id', (c) => {
    const viewer = whoAsks(c);
    return c.json({ post: postFor(viewer, postOr404(viewer, c.req.param('id'))) });
  });
