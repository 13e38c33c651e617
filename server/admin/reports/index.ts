import { and, eq, getTableColumns, isNotNull, isNull, type SQL } from 'drizzle-orm';
import { union } from 'drizzle-orm/sqlite-core';
import { type Context, Hono } from 'hono';
import { quoted } from '../../../common/text';
import { requireStaff, requireUser, staff } from '../../accounts/access';
import { getAccount } from '../../accounts/accounts';
import { requirePace } from '../../accounts/pace';
import { suspendAccount } from '../../accounts/suspension';
import { barVisitor, withdrawMessages } from '../../conversations/rooms/removal';
import { groupMessages, groupReports } from '../../conversations/schema';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { idParam, oneOf, readBody } from '../../core/validate';
import { write } from '../../core/write';
import { REPORT_DECIDED } from '../../feed/posts/delete';
import { postReports, posts } from '../../feed/schema';
import { endDebateByStaff } from '../../flash/debates/debates';
import { debateParticipants, debateReports, debates } from '../../flash/debates/schema';
import { readModeration } from './moderation';
import { pendingDebateReports, pendingGroupReports, pendingPostReports } from './pending';

const PERIODS_WEEKS = [4, 8, 12, 26];

/** Of the reported words, in the reason of a suspension: they may be changed or removed later. */
const MAX_SAID = 300;

const decision = { action: oneOf(['block', 'dismiss'], 'A decisão') };

/** Suspends whoever wrote what was reported. Whatever else waits about them does so unseen, until they are let back in. */
function block(c: Context, sub: string, reason: string) {
  requireStaff(c, 'bloquear');
  if (getAccount(sub)?.blocked) throw new Refusal(409, REPORT_DECIDED);
  suspendAccount(requireUser(c), sub, reason);
}

const REPORT_GONE = 'Esta denúncia não existe mais: o que ela apontava foi apagado.';

/** Whoever decides second is told so: nobody is suspended for what a colleague has just filed. */
function requirePending<Report extends { resolved_at: number | null }>(report: Report | undefined) {
  if (!report) throw new Refusal(404, REPORT_GONE);
  if (report.resolved_at) throw new Refusal(409, REPORT_DECIDED);
  return report;
}

/** A decision holds for all reports of the same words: else a colleague blocks somebody for what was filed a moment ago. */
function settle(c: Context, table: typeof postReports | typeof groupReports | typeof debateReports, ...isOfTheSame: SQL[]) {
  requirePace(requireUser(c), 'settle');
  db.update(table)
    .set({ resolved_at: Date.now() })
    .where(and(isNull(table.resolved_at), ...isOfTheSame))
    .run();
}

const authorOfPost = (c: Context) =>
  db
    .select({ sub: posts.author_sub })
    .from(postReports)
    .innerJoin(posts, eq(posts.id, postReports.post_id))
    .where(eq(postReports.id, idParam(c)))
    .get()?.sub;

const authorOfMessage = (c: Context) =>
  db
    .select({ sub: groupMessages.author_sub })
    .from(groupReports)
    .innerJoin(groupMessages, eq(groupMessages.id, groupReports.message_id))
    .where(eq(groupReports.id, idParam(c)))
    .get()?.sub;

/** Whoever is reported for what was said in a debate may have spoken there, and not only opened it. */
const debaters = (c: Context) => {
  const creator = db
    .select({ sub: debates.creator_sub })
    .from(debates)
    .where(eq(debates.id, idParam(c)));
  const speakers = db
    .select({ sub: debateParticipants.account_sub })
    .from(debateParticipants)
    .where(and(eq(debateParticipants.debate_id, idParam(c)), isNotNull(debateParticipants.side)));
  return union(creator, speakers)
    .all()
    .map(({ sub }) => sub);
};

export const reportAdminRoutes = new Hono()
  .get('/api/admin/reports', staff('denuncias'), (c) => c.json(pendingPostReports(requireUser(c))))

  .get('/api/admin/group-reports', staff('denuncias'), (c) => c.json(pendingGroupReports(requireUser(c))))

  .get('/api/admin/debate-reports', staff('denuncias'), (c) => c.json(pendingDebateReports(requireUser(c))))

  .post('/api/admin/reports/:id/resolve', staff('denuncias', authorOfPost), async (c) => {
    const { action } = await readBody(c, decision);
    return write(c, () => {
      const { id, reason, post_id, said, author } = requirePending(
        db
          .select({ ...getTableColumns(postReports), author: posts.author_sub })
          .from(postReports)
          .innerJoin(posts, eq(posts.id, postReports.post_id))
          .where(eq(postReports.id, idParam(c)))
          .get(),
      );
      if (action === 'block') block(c, author, `Denúncia #${id} de publicação: ${reason}${said && ` · ${quoted(said, MAX_SAID)}`}`);
      settle(c, postReports, eq(postReports.post_id, post_id), eq(postReports.said, said));
    });
  })

  /** "unblock" lets a visitor in again, who has no record where that could be done. */
  .post('/api/admin/group-reports/:id/resolve', staff('denuncias', authorOfMessage), async (c) => {
    const { action } = await readBody(c, { action: oneOf(['block', 'dismiss', 'unblock'], 'A decisão') });
    return write(c, () => {
      const report = db
        .select({
          id: groupReports.id,
          reason: groupReports.reason,
          resolved_at: groupReports.resolved_at,
          author: groupMessages.author_sub,
          visitor: groupMessages.visitor_id,
          message: groupMessages.id,
          said: groupMessages.body,
        })
        .from(groupReports)
        .innerJoin(groupMessages, eq(groupMessages.id, groupReports.message_id))
        .where(eq(groupReports.id, idParam(c)))
        .get();
      if (action === 'unblock') {
        requireStaff(c, 'bloquear');
        if (!report?.visitor) throw new Refusal(404, REPORT_GONE);
        barVisitor(report.visitor, false);
        return;
      }
      const { id, reason, author, visitor, message, said } = requirePending(report);
      if (action === 'block' && visitor) {
        requireStaff(c, 'bloquear');
        barVisitor(visitor, true);
      }
      if (action === 'block' && author) {
        block(c, author, `Denúncia #${id} em grupo: ${reason} · ${quoted(said, MAX_SAID)}`);
        withdrawMessages(eq(groupMessages.author_sub, author));
      }
      settle(c, groupReports, eq(groupReports.message_id, message));
    });
  })

  .post('/api/admin/debate-reports/:id/resolve', staff('denuncias', debaters), async (c) => {
    const { action } = await readBody(c, { action: oneOf(['end', 'block', 'dismiss'], 'A decisão') });
    return write(c, () => {
      const id = idParam(c);
      const isAboutDebate = and(eq(debateReports.debate_id, id), isNull(debateReports.resolved_at));
      const reported = db
        .select({ author: debates.creator_sub, reason: debateReports.reason })
        .from(debateReports)
        .innerJoin(debates, eq(debates.id, debateReports.debate_id))
        .where(isAboutDebate)
        .get();
      if (!reported) throw new Refusal(409, REPORT_DECIDED);
      if (action === 'end') {
        requireStaff(c, 'remover');
        endDebateByStaff(id);
      }
      if (action === 'block') block(c, reported.author, `Denúncia do debate #${id}: ${reported.reason}`);
      settle(c, debateReports, eq(debateReports.debate_id, id));
    });
  })

  .get('/api/admin/moderation', staff('moderacao'), (c) => {
    const weeks = Number(c.req.query('weeks'));
    return c.json(readModeration(PERIODS_WEEKS.includes(weeks) ? weeks : 4));
  });
