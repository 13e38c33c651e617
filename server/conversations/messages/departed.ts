import { and, eq, gt, gte, isNull, lt, ne, type SQLWrapper, sql } from 'drizzle-orm';
import { createAccount } from '../../accounts/accounts';
import { calledInDeal, dealtSince, dealtUntil, KEPT_MS, registerDeal } from '../../accounts/deals';
import { attachedToAccount, handedOver } from '../../accounts/deletion';
import { calledThen } from '../../accounts/people';
import { accounts, hasSignedUp } from '../../accounts/schema';
import { randomToken } from '../../core/columns';
import { db } from '../../core/db';
import type { Rows } from '../../core/little-by-little';
import { conversations, messages, type Participant, participants } from '../schema';

/*
 * Whoever sells, takes the Pix and deletes the account would take the conversation along, and with it the buyer's only proof. So an
 * account that nobody can use stands in for them there, as if the staff had suspended them, until the deal is some weeks old.
 */

registerDeal({
  table: conversations,
  between: (one, other) => sql`
    select d.created_at as began, d.deal_ended_at as ended, null as one_then, null as other_then
    from ${participants} p join ${conversations} d on d.id = p.conversation_id
    where p.account_sub = ${one} and p.peer_sub = ${other} and d.deal_ended_at is not null`,
});

handedOver((leaving) => {
  const pair = [participants.peer_sub, leaving.id] as const;
  const isOwn = eq(participants.account_sub, leaving.id);
  // Asked for one conversation after the other: over thousands of them, everybody would wait.
  const dealsOf = db
    .select({ since: dealtSince(...pair), until: dealtUntil(...pair), called: calledInDeal(...pair) })
    .from(participants)
    .where(and(isOwn, eq(participants.conversation_id, sql.placeholder('id'))))
    .prepare();
  const sides = db.select({ side: participants }).from(participants).innerJoin(accounts, eq(accounts.id, participants.peer_sub));
  return sides
    .where(and(isOwn, hasSignedUp))
    .all()
    .map(({ side }) => () => {
      const { since, until, called } = dealsOf.get({ id: side.conversation_id }) ?? {};
      if (since && until) standInFor(side, since, until, calledThen(called ?? leaving));
    });
});

/** Takes the place of who leaves in what was written since then, without files that nobody has opened. */
function standInFor({ conversation_id, account_sub: gone }: Participant, since: number, until: number, name: string) {
  const { id } = createAccount({ name, username: randomToken(), city: '', state: '', blocked: true, created_at: 0 });
  const replaced = (column: SQLWrapper) => sql`iif(${column} = ${gone}, ${id}, ${column})`;
  const { starter_sub, addressee_sub } = conversations;
  db.update(conversations)
    .set({ starter_sub: replaced(starter_sub), addressee_sub: replaced(addressee_sub), created_at: since, deal_ended_at: until })
    .where(eq(conversations.id, conversation_id))
    .run();
  db.update(participants)
    .set({ account_sub: replaced(participants.account_sub), peer_sub: replaced(participants.peer_sub) })
    .where(eq(participants.conversation_id, conversation_id))
    .run();
  const isHere = eq(messages.conversation_id, conversation_id);
  const isKept = and(isHere, gte(messages.created_at, since));
  db.delete(messages)
    .where(and(isHere, ne(messages.kind, 'text'), isNull(messages.opened_at)))
    .run();
  db.update(messages)
    .set({ sender_sub: id })
    .where(and(isKept, eq(messages.sender_sub, gone)))
    .run();
  const unread = and(isKept, eq(messages.sender_sub, participants.peer_sub), gt(messages.id, participants.last_read_id));
  db.update(participants)
    .set({ unread: db.$count(messages, unread) })
    .where(eq(participants.conversation_id, conversation_id))
    .run();
}

/** What was written before the deals, and all of it once they are some weeks old. */
export function outlivedDeals(): Rows[] {
  const isOver = lt(conversations.deal_ended_at, Date.now() - KEPT_MS);
  const isLeft = sql`exists (select 1 from ${participants} join ${accounts} on ${accounts.id} = ${participants.account_sub}
    where ${participants.conversation_id} = ${conversations.id} and not ${hasSignedUp})`;
  const outlived = sql`select m.id from ${conversations} cross join ${messages} as m on m.conversation_id = ${conversations.id}
    where ${conversations.deal_ended_at} is not null and ${isLeft} and (${isOver} or m.created_at < ${conversations.created_at})`;
  const isNeeded = sql`exists (select 1 from ${participants} join ${conversations} on ${conversations.id} = ${participants.conversation_id}
    where ${participants.account_sub} = ${accounts.id} and not ${isOver})`;
  return [
    { table: messages, where: sql`${messages.id} in (${outlived})` },
    // Whoever was brought along without the day of their sign-up can use their account.
    { table: accounts, where: sql`not ${hasSignedUp} and ${accounts.blocked} and not ${isNeeded}` },
  ];
}

attachedToAccount(outlivedDeals);
