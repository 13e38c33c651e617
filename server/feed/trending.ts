import { Hono } from 'hono';
import type { Destaque, Trending, TrendingPost } from '../../client/feed/records';
import { type Account, accounts, currentUser } from '../accounts/accounts';
import { shownIn } from '../accounts/cities';
import { isBlockedPair, personFor } from '../accounts/people';
import { authorOf, comments, type PostRecord, posts } from './posts';

const WEEK = 7 * 24 * 3_600_000;
const isRecent = ({ created_at }: { created_at: number }) => created_at > Date.now() - WEEK;

/** How many of the things there are for each key. */
function countBy<T, K>(things: T[], keyOf: (thing: T) => K) {
  const counts = new Map<K, number>();
  for (const thing of things) counts.set(keyOf(thing), (counts.get(keyOf(thing)) ?? 0) + 1);
  return counts;
}

/** The posts with most of something; those without any are not in it. */
const top = (found: PostRecord[], scoreOf: (post: PostRecord) => number): TrendingPost[] =>
  found
    .map((post) => ({ post, score: scoreOf(post) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, 3)
    .map(({ post, score }) => {
      const { author_name, badge } = authorOf(post.author_sub);
      return { id: post.id, body: wordsOf(post), media_type: post.media_type, author_name, badge, score };
    });

/** What names a post in a list. A poll or a share may have no words of its own. */
const wordsOf = ({ body, poll, repost_of }: PostRecord) => body || poll?.question || posts.get(repost_of ?? 0)?.body || '';

/** The people of a city who wrote most lately. */
function highlights(viewer: Account | undefined, city: string | undefined): Destaque[] {
  const postsOf = countBy(posts.filter(isRecent), ({ author_sub }) => author_sub);
  const commentsOf = countBy(comments.filter(isRecent), ({ author_sub }) => author_sub);
  return accounts
    .filter(({ id, blocked, city: home }) => !blocked && (!city || home === city) && !isBlockedPair(viewer?.id, id))
    .map((account) => ({
      ...personFor(viewer, account),
      posts: postsOf.get(account.id) ?? 0,
      comments: commentsOf.get(account.id) ?? 0,
    }))
    .filter((person) => person.posts + person.comments > 0)
    .sort((a, b) => b.posts + b.comments - (a.posts + a.comments))
    .slice(0, 5);
}

export const trendingRoutes = new Hono()
  .get('/api/trending', (c) => {
    const viewer = currentUser(c);
    const city = c.req.query('city');
    const found = posts.filter((post) => isRecent(post) && shownIn(city, post.city) && !isBlockedPair(viewer?.id, post.author_sub));
    const commentsOn = countBy(comments.all(), ({ post_id }) => post_id);
    return c.json<Trending>({
      hot: top(found, ({ id }) => commentsOn.get(id) ?? 0),
      loved: top(found, ({ likers }) => likers.length),
    });
  })

  .get('/api/destaques', (c) => c.json({ destaques: highlights(currentUser(c), c.req.query('city')) }));
