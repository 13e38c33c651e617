import { count, countDistinct, desc, eq, gte, max, sql } from 'drizzle-orm';
import type { Moderacao } from '../../../client/admin/records';
import { WEEK_MS } from '../../../common/time';
import { accounts } from '../../accounts/schema';
import { db } from '../../core/db';
import { blockedTexts } from '../../core/filter/schema';

const MAX_LISTED = 50;

const countOf = (kind: 'post' | 'comment') => sql<number>`count(*) filter (where ${blockedTexts.kind} = ${kind})`;

/** What the word filter has stopped in the last weeks. */
export function readModeration(weeks: number): Moderacao {
  const inPeriod = gte(blockedTexts.created_at, Date.now() - weeks * WEEK_MS);
  const porTipo = db.select({ kind: blockedTexts.kind, n: count() }).from(blockedTexts).where(inPeriod).groupBy(blockedTexts.kind).all();
  const termos = db
    .select({
      term: blockedTexts.term,
      n: count(),
      posts: countOf('post'),
      comentarios: countOf('comment'),
      pessoas: countDistinct(blockedTexts.author_sub),
      ultimo: max(blockedTexts.created_at),
    })
    .from(blockedTexts)
    .where(inPeriod)
    .groupBy(blockedTexts.term)
    .orderBy(desc(count()), blockedTexts.term)
    .all();
  const recentes = db
    .select({
      created_at: blockedTexts.created_at,
      kind: blockedTexts.kind,
      entity_id: blockedTexts.post_id,
      autor: accounts.name,
      username: accounts.username,
      user_sub: blockedTexts.author_sub,
      term: blockedTexts.term,
      body: blockedTexts.body,
    })
    .from(blockedTexts)
    .innerJoin(accounts, eq(accounts.id, blockedTexts.author_sub))
    .where(inPeriod)
    .orderBy(desc(blockedTexts.created_at))
    .limit(MAX_LISTED)
    .all();
  return { total: porTipo.reduce((total, { n }) => total + n, 0), weeks, porTipo, termos, recentes };
}
