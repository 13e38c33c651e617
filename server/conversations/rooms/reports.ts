import { desc, eq, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Denuncia } from '../../../client/conversations/records';
import { MOTIVOS_DENUNCIA } from '../../../common/rooms';
import { HOUR_MS } from '../../../common/time';
import { anybody, member, requireUser } from '../../accounts/access';
import { accounts } from '../../accounts/schema';
import { countRowsWhere, db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { idParam, oneOf, readBody, recordId } from '../../core/validate';
import { write } from '../../core/write';
import { atMost } from '../../requests/limits';
import { groupMessages, groupReports } from '../schema';
import { authorKey, identityFields, resolveAuthor } from './authors';
import { groupOr404, moderatedGroup } from './groups';
import { findGroupMessage } from './messages';

const MAX_LISTED_REPORTS = 200;

const reportFields = { messageId: recordId(), reason: oneOf(Object.keys(MOTIVOS_DENUNCIA), 'O motivo'), ...identityFields };

export const groupReportRoutes = new Hono()
  /** Visitors may report, too. A second report of the same message changes nothing. */
  .post('/api/groups/:id/report', anybody, atMost(30, HOUR_MS), async (c) => {
    const { messageId, reason, ...identity } = await readBody(c, reportFields);
    return write(c, () => {
      const group = groupOr404(idParam(c));
      const { columns } = resolveAuthor(c, group, identity);
      const message = findGroupMessage(group.id, messageId ?? 0);
      if (!message) throw new Refusal(404, 'Esta mensagem não está mais aqui.');
      db.insert(groupReports)
        .values({ group_id: group.id, message_id: message.id, reason, ...columns })
        .onConflictDoNothing()
        .run();
    });
  })

  /** The newest first. Blocking hides nothing here: it would let an author escape the group's moderators. */
  .get('/api/groups/:id/reports', member, (c) => {
    const group = moderatedGroup(requireUser(c), idParam(c), 'Só quem administra o grupo vê as denúncias.');
    const isHere = eq(groupReports.group_id, group.id);
    const denuncias = db
      .select({
        target_nome: sql<string>`coalesce(${groupMessages.nickname}, ${accounts.name})`,
        target_sub: authorKey(groupMessages),
        reason: groupReports.reason,
        created_at: groupReports.created_at,
        message_body: groupMessages.body,
      })
      .from(groupReports)
      .innerJoin(groupMessages, eq(groupMessages.id, groupReports.message_id))
      .leftJoin(accounts, eq(accounts.id, groupMessages.author_sub))
      .where(isHere)
      .orderBy(desc(groupReports.id))
      .limit(MAX_LISTED_REPORTS)
      .all();
    return c.json<{ denuncias: Denuncia[]; total: number }>({ denuncias, total: countRowsWhere(groupReports, isHere) });
  });
