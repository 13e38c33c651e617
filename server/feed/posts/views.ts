import { and, eq, inArray } from 'drizzle-orm';
import type { Context } from 'hono';
import { currentUser } from '../../accounts/access';
import { db } from '../../core/db';
import { posts, postViews } from '../schema';
import { browserId, countedViews, countViews } from '../showings';
import { listPosts } from '.';

/** However often somebody looks, they count once. */
function countPostViews(c: Context, ids: number[]) {
  const viewer = currentUser(c);
  const browser = viewer ? null : browserId(c);
  const byReader = browser ? eq(postViews.browser, browser) : eq(postViews.account_sub, viewer?.id ?? '');
  const shown = listPosts(viewer, { where: inArray(posts.id, ids), limit: ids.length });
  const counted = db
    .select()
    .from(postViews)
    .where(and(inArray(postViews.post_id, ids), byReader))
    .all();
  const isCounted = ({ id }: { id: number }) => counted.some(({ post_id }) => post_id === id);
  const fresh = shown.filter((post) => !isCounted(post));
  const raised = countViews(c, posts, fresh, (raisedIds) =>
    db
      .insert(postViews)
      .values(raisedIds.map((post_id) => ({ post_id, account_sub: viewer?.id, browser })))
      .run(),
  );
  return { ...Object.fromEntries(shown.map(({ id, views }) => [id, views])), ...raised };
}

export const viewRoutes = countedViews('/api/posts', 'Publicação não encontrada.', countPostViews);
