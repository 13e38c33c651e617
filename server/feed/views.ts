import { randomBytes } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { currentUser } from '../accounts/accounts';
import { Collection } from '../core/store';
import { postOr404, posts } from './posts';

/** Who has seen which post: `id` is "<post> <who>". */
const views = new Collection<{ id: string }>('views');

const COOKIE = 'vorale_leitor';
const YEAR = 365 * 24 * 3600;

/** The account that asks, or for a guest the browser, which is given a name the first time. */
export function readerOf(c: Context) {
  const reader = currentUser(c)?.id ?? getCookie(c, COOKIE);
  if (reader) return reader;
  const made = `b_${randomBytes(9).toString('hex')}`;
  setCookie(c, COOKIE, made, { httpOnly: true, sameSite: 'Lax', path: '/', maxAge: YEAR });
  return made;
}

export const viewRoutes = new Hono()
  /** However often somebody looks, they count once. */
  .post('/api/posts/:id/view', (c) => {
    const post = postOr404(currentUser(c), c.req.param('id'));
    const id = `${post.id} ${readerOf(c)}`;
    if (!views.get(id)) {
      views.add({ id });
      posts.change(post, { views: post.views + 1 });
    }
    return c.json({ views: post.views });
  });
