import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Post } from '../../../client/feed/records';
import { anybody, currentUser } from '../../accounts/access';
import { db } from '../../core/db';
import { idParam } from '../../core/validate';
import { write } from '../../core/write';
import { posts, postViews } from '../schema';
import { admitShowing, browserId } from '../showings';
import { postOr404 } from '.';

export const viewRoutes = new Hono()
  /** However often somebody looks, they count once. */
  .post('/api/posts/:id/view', anybody, (c) =>
    write<Pick<Post, 'views'>>(c, () => {
      const viewer = currentUser(c);
      const { id, views } = postOr404(viewer, idParam(c));
      const browser = viewer ? null : browserId(c);
      const byReader = browser ? eq(postViews.browser, browser) : eq(postViews.account_sub, viewer?.id ?? '');
      const counted = db
        .select()
        .from(postViews)
        .where(and(eq(postViews.post_id, id), byReader))
        .get();
      if (counted || !admitShowing(c, `post ${id}`)) return { views };
      db.insert(postViews).values({ post_id: id, account_sub: viewer?.id, browser }).run();
      db.update(posts)
        .set({ views: views + 1 })
        .where(eq(posts.id, id))
        .run();
      return { views: views + 1 };
    }),
  );
