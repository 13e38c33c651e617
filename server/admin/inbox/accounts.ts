import { and, desc, eq, inArray, or } from 'drizzle-orm';
import { type Account, accounts } from '../../accounts/schema';
import { participants } from '../../conversations/schema';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { settings } from '../../core/settings';

/**
 * The accounts that answer for the network: the official one first, then the panel's first administrator and those that a
 * setting names. Their conversations are all that the staff can open.
 */
export const answeringAccounts = (): Account[] =>
  db
    .select()
    .from(accounts)
    .where(
      and(
        eq(accounts.blocked, false),
        or(
          eq(accounts.official, true),
          eq(accounts.username, settings.adminLogin.toLowerCase().replace(/^@/, '')),
          inArray(accounts.email_key, [settings.adminLogin.toLowerCase(), ...settings.adminEmails].filter(Boolean)),
        ),
      ),
    )
    .orderBy(desc(accounts.official), accounts.created_at)
    .all();

/** The account that starts conversations for the network. */
export function networkAccount() {
  const [first] = answeringAccounts();
  if (!first) throw new Refusal(409, 'Nenhuma conta atende pela Voralê ainda. Informe uma em ADMIN_EMAILS.');
  return first;
}

/** The account that answers in a conversation. Nobody learns whether another member's exists. */
export function ownerOr404(conversationId: number): Account {
  const sides = db
    .select({ sub: participants.account_sub })
    .from(participants)
    .where(eq(participants.conversation_id, conversationId))
    .all()
    .map(({ sub }) => sub);
  const owner = answeringAccounts().find(({ id }) => sides.includes(id));
  if (!owner) throw new Refusal(404, 'Esta conversa não é das contas que atendem pela Voralê.');
  return owner;
}
