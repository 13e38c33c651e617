import { Hono } from 'hono';
import type { FeedPage } from '../../client/feed/records';
import { type Account, currentUser } from '../accounts/accounts';
import { shownIn } from '../accounts/cities';
import { follows, isBlockedPair, isFollowing } from '../accounts/people';
import { busyGroups } from '../conversations/rooms/groups';
import { pageSize } from '../core/fields';
import { adFor, promotionOfToday } from './ads';
import { type PostRecord, postFor, postOr404, posts } from './posts';
import { readerOf } from './views';

/** What the tabs above the feed stand for. Every other word is a kind of post. */
const tabs = new Map<string, (post: PostRecord) => boolean>([
  ['social', (post) => post.kind === 'post' && !announces(post)],
  ['flash', ({ media_type }) => media_type === 'video'],
  ['feira', ({ market }) => market !== null],
  ['trazi', ({ trazi_store }) => trazi_store !== null],
  ['eventos', ({ event }) => event !== null],
  ['descobrir', ({ kind }) => kind === 'descoberta'],
  ['aprender', ({ kind }) => kind === 'educativo'],
]);

const announces = ({ market, professional, event, trazi_store, blg_creator }: PostRecord) =>
  Boolean(market || professional || event || trazi_store || blg_creator);

/** How many groups the first page tells of. */
const GROUPS = 4;

export const feedRoutes = new Hono()
  .get('/api/feed', (c) => {
    const viewer = currentUser(c);
    const { city = 'todas', kind = '', cursor } = c.req.query();
    const following = city === 'seguindo';
    readerOf(c); // several cards at once are about to tell that they were seen
    if (following && !viewer) return c.json<FeedPage>({ posts: [], nextCursor: null, requiresLogin: true });

    const isAsked = tabs.get(kind) ?? ((post: PostRecord) => !kind || post.kind === kind);
    const open = posts.filter((post) => !isBlockedPair(viewer?.id, post.author_sub));
    const found = open
      .filter((post) => (following ? isFollowing(viewer?.id, post.author_sub) : shownIn(city, post.city)) && isAsked(post))
      .reverse();
    const limit = pageSize(c);
    // The cursor is the last post of the page before, so what is published meanwhile neither repeats nor hides anything.
    const after = (page: string) => found.filter(({ id }) => id < Number(page));
    if (cursor) return c.json<FeedPage>(pageOf(viewer, after(cursor), limit));

    const extras = {
      sponsored: adFor(city),
      casa: promotionOfToday(),
      grupos: following ? [] : busyGroups(viewer, city, GROUPS),
    };
    const coldStart = kind || !open.length ? null : following ? followsNobody(viewer) && 'seguindo' : !hasPosts(open, city) && 'cidade';
    if (!coldStart) return c.json<FeedPage>({ ...pageOf(viewer, found, limit), ...extras });
    // Nobody there has written yet: what the whole network likes best comes after what is for everybody.
    const liked = open.filter((post) => !found.includes(post)).sort((a, b) => b.likers.length - a.likers.length);
    return c.json<FeedPage>({ ...pageOf(viewer, [...found, ...liked].slice(0, limit), limit), coldStart, ...extras });
  })

  .get('/api/posts/:id', (c) => {
    const viewer = currentUser(c);
    return c.json({ post: postFor(viewer, postOr404(viewer, c.req.param('id'))) });
  });

const pageOf = (viewer: Account | undefined, found: Readonly<PostRecord>[], limit: number): FeedPage => ({
  posts: found.slice(0, limit).map((post) => postFor(viewer, post)),
  nextCursor: found.length > limit ? String(found[limit - 1]?.id) : null,
});

const followsNobody = (viewer: Account | undefined) => !follows.find(({ from }) => from === viewer?.id);

const hasPosts = (open: Readonly<PostRecord>[], city: string) => open.some((post) => city === 'todas' || post.city === city);
