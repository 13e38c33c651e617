import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import { anybody, currentUser, member, requireUser } from '../../accounts/access';
import { db } from '../../core/db';
import { idParam } from '../../core/validate';
import { write } from '../../core/write';
import { switches } from '../../requests/idempotency';
import { savedPosts } from '../schema';
import { postOr404 } from '.';

export const savedRoutes = new Hono()
  .get('/api/saved/ids', anybody, (c) => {
    const me = currentUser(c);
    const saved = me ? db.select({ id: savedPosts.post_id }).from(savedPosts).where(eq(savedPosts.account_sub, me.id)).all() : [];
    return c.json<{ ids: number[] }>({ ids: saved.map(({ id }) => id) });
  })

  .post('/api/posts/:id/save', member, switches('saved'), (c) =>
    write<{ saved: boolean }>(c, () => {
      const me = requireUser(c);
      const post = postOr404(me, idParam(c));
      const mine = and(eq(savedPosts.account_sub, me.id), eq(savedPosts.post_id, post.id));
      if (db.delete(savedPosts).where(mine).run().changes) return { saved: false };
      db.insert(savedPosts).values({ account_sub: me.id, post_id: post.id }).run();
      return { saved: true };
    }),
  );
