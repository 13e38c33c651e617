import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Post } from '../../../client/feed/records';
import { member, requireUser } from '../../accounts/access';
import { db } from '../../core/db';
import { oneOf, readBody, recordId, required } from '../../core/validate';
import { write } from '../../core/write';
import { notify } from '../../notices/notices';
import { switches } from '../../requests/idempotency';
import { postLikes } from '../schema';
import { postOr404 } from '.';

export const likeRoutes = new Hono().post('/api/reactions', member, switches('reaction'), async (c) => {
  const { postId } = await readBody(c, {
    postId: required(recordId('A publicação'), 'Não sabemos qual publicação você curtiu. Atualize a página.'),
    kind: oneOf(['like'], 'A reação').optional(),
  });
  return write<{ reaction: Post['my_reaction'] }>(c, () => {
    const me = requireUser(c);
    const post = postOr404(me, postId);
    const mine = and(eq(postLikes.post_id, post.id), eq(postLikes.account_sub, me.id));
    if (db.delete(postLikes).where(mine).run().changes) return { reaction: null };
    db.insert(postLikes).values({ post_id: post.id, account_sub: me.id }).run();
    notify(post.author_sub, 'like', me, { entity: 'post', entity_id: post.id, quote: post.body });
    return { reaction: 'like' };
  });
});
