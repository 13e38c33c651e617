import { eq } from 'drizzle-orm';
import { Hono } from 'hono';
import { member, requireUser } from '../../accounts/access';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { idParam } from '../../core/validate';
import { write } from '../../core/write';
import { pinnedPosts } from '../schema';
import { findPost, postFor, requireOwnPost } from '.';

/** The post at the top of somebody's profile, as one viewer sees it. */
export function pinnedPostFor(viewer: Account | undefined, sub: string) {
  const pin = db.select().from(pinnedPosts).where(eq(pinnedPosts.account_sub, sub)).get();
  const post = pin && findPost(viewer, pin.post_id);
  return post ? postFor(viewer, post) : null;
}

export const pinRoutes = new Hono().post('/api/posts/:id/pin', member, (c) =>
  write<{ pinned: boolean }>(c, () => {
    const me = requireUser(c);
    const post = requireOwnPost(me, idParam(c));
    const former = db.delete(pinnedPosts).where(eq(pinnedPosts.account_sub, me.id)).returning().get();
    const pinned = former?.post_id !== post.id;
    if (pinned) db.insert(pinnedPosts).values({ account_sub: me.id, post_id: post.id }).run();
    return { pinned };
  }),
);
