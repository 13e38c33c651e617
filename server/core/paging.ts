import { lt, type SQL, type SQLWrapper } from 'drizzle-orm';
import type { Context } from 'hono';

const MAX_PAGE_SIZE = 50;

/** The `limit` of the query string, within bounds. */
export const pageSize = (c: Context, usual = 20) => Math.min(Math.max(Math.trunc(Number(c.req.query('limit'))) || usual, 1), MAX_PAGE_SIZE);

/**
 * A page of rows, newest first. `query` puts `older` into its conditions, orders by `id` descending and takes `limit` rows.
 * The cursor is the last id of the page before, so rows that are added meanwhile neither repeat nor hide anything.
 */
export function paginate<Row extends { id: number }>(
  c: Context,
  id: SQLWrapper,
  query: (older: SQL | undefined, limit: number) => Row[],
  { cursor = c.req.query('cursor'), size }: { cursor?: string; size?: number } = {},
) {
  const limit = pageSize(c, size);
  const before = Number(cursor);
  const older = Number.isSafeInteger(before) && before > 0 ? lt(id, before) : undefined;
  const rows = query(older, limit + 1);
  const page = rows.slice(0, limit);
  return { page, nextCursor: rows.length > limit ? String(page.at(-1)?.id) : null };
}
