import { and, desc, gt, lte, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Trending, TrendingPost } from '../../client/feed/records';
import { WEEK_MS } from '../../common/time';
import { anybody, currentUser } from '../accounts/access';
import type { Account } from '../accounts/schema';
import { db } from '../core/db';
import { authorsOf, findPost, listPosts, pollsFor } from './posts';
import { isRecentPost, type PostRow, posts } from './schema';

const TRENDING_POSTS = 3;

/** The posts of the last week that most people talk about or like, with how many comments or likes; those with none are left out. */
function topPosts(viewer: Account | undefined, city: string | undefined, by: 'talker_count' | 'like_count'): TrendingPost[] {
  // The plus keeps SQLite from reading the whole week by its date.
  const thisWeek = sql`+${posts.created_at} > ${Date.now() - WEEK_MS}`;
  const where = and(isRecentPost, thisWeek, gt(posts[by], 0));
  const top = listPosts(viewer, { city, where, order: desc(posts[by]), limit: TRENDING_POSTS });
  const authors = authorsOf(top);
  return top.map((post) => ({
    id: post.id,
    body: headlineOf(viewer, post),
    media_type: post.media_type,
    author_name: authors.get(post.author_sub)?.name ?? '',
    badge: authors.get(post.author_sub)?.badge ?? null,
    score: by === 'like_count' ? post.like_count : post.comment_count,
  }));
}

/** A poll or a share may have no words of its own. */
const headlineOf = (viewer: Account | undefined, { id, body, repost_of }: PostRow) =>
  body || pollsFor(viewer, [id])[0]?.question || (repost_of && findPost(viewer, repost_of)?.body) || '';

export function dropOldPostsFromTrending() {
  db.update(posts)
    .set({ is_recent: false })
    .where(and(isRecentPost, lte(posts.created_at, Date.now() - WEEK_MS)))
    .run();
}

export const trendingRoutes = new Hono().get('/api/trending', anybody, (c) => {
  const viewer = currentUser(c);
  const city = c.req.query('city');
  return c.json<Trending>({ hot: topPosts(viewer, city, 'talker_count'), loved: topPosts(viewer, city, 'like_count') });
});
