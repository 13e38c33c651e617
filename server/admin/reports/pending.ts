import { and, desc, eq, inArray, isNull, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/sqlite-core';
import type { DenunciaGrupo, DenunciaPost, Denuncias } from '../../../client/admin/records';
import { cityOf } from '../../accounts/cities';
import { accounts } from '../../accounts/schema';
import { groupMessages, groupReports } from '../../conversations/schema';
import { countRowsWhere, db } from '../../core/db';
import { postReports, posts } from '../../feed/schema';

/** The list holds so many; the others follow once these are dealt with. */
const MAX_LISTED = 100;

const isPendingPostReport = isNull(postReports.resolved_at);
const isPendingGroupReport = isNull(groupReports.resolved_at);

const countPostReports = () => countRowsWhere(postReports, isPendingPostReport);
const countGroupReports = () => countRowsWhere(groupReports, isPendingGroupReport);

/** What waits in the tab "Denúncias". */
export const countPendingReports = () => countPostReports() + countGroupReports();

const reporter = alias(accounts, 'reporter');

export function pendingPostReports(): Denuncias<DenunciaPost> {
  const reports = db
    .select({
      id: postReports.id,
      reason: postReports.reason,
      created_at: postReports.created_at,
      reporter_name: reporter.name,
      author_name: accounts.name,
      author_sub: posts.author_sub,
      city: posts.city,
      body: posts.body,
      post_id: postReports.post_id,
    })
    .from(postReports)
    .innerJoin(posts, eq(posts.id, postReports.post_id))
    .innerJoin(accounts, eq(accounts.id, posts.author_sub))
    .innerJoin(reporter, eq(reporter.id, postReports.reporter_sub))
    .where(isPendingPostReport)
    .orderBy(desc(postReports.created_at))
    .limit(MAX_LISTED)
    .all();
  return {
    reports: reports.map((report) => ({ ...report, city: cityOf(report.city)?.name ?? 'todo o Brasil' })),
    total: countPostReports(),
  };
}

/** Visitors of a room have a nickname and no account: as a target there is nobody to suspend. */
export function pendingGroupReports(): Denuncias<DenunciaGrupo> {
  const reports = db
    .select({
      id: groupReports.id,
      reason: groupReports.reason,
      created_at: groupReports.created_at,
      reporter_name: sql<string>`coalesce(${reporter.name}, 'visitante')`,
      target_nome: sql<string | null>`coalesce(${groupMessages.nickname}, ${accounts.name})`,
      target_sub: groupMessages.author_sub,
      group_id: groupReports.group_id,
      message_body: groupMessages.body,
    })
    .from(groupReports)
    .innerJoin(groupMessages, eq(groupMessages.id, groupReports.message_id))
    .leftJoin(accounts, eq(accounts.id, groupMessages.author_sub))
    .leftJoin(reporter, eq(reporter.id, groupReports.author_sub))
    .where(isPendingGroupReport)
    .orderBy(desc(groupReports.created_at))
    .limit(MAX_LISTED)
    .all();
  return { reports, total: countGroupReports() };
}

/** Closes every pending report on what somebody wrote, for when the account itself was dealt with. */
export function resolveReportsOn(sub: string) {
  const resolved = { resolved_at: Date.now() };
  const ownPosts = db.select({ id: posts.id }).from(posts).where(eq(posts.author_sub, sub));
  const ownMessages = db.select({ id: groupMessages.id }).from(groupMessages).where(eq(groupMessages.author_sub, sub));
  db.update(postReports)
    .set(resolved)
    .where(and(isPendingPostReport, inArray(postReports.post_id, ownPosts)))
    .run();
  db.update(groupReports)
    .set(resolved)
    .where(and(isPendingGroupReport, inArray(groupReports.message_id, ownMessages)))
    .run();
}
