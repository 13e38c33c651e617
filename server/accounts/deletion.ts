import { eq } from 'drizzle-orm';
import { type Context, Hono } from 'hono';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { deleteLittleByLittle, type Rows } from '../core/little-by-little';
import { deleteMailOf } from '../core/mail';
import { readBody, text } from '../core/validate';
import { write } from '../core/write';
import { deleteMedia } from '../media/media';
import { media } from '../media/schema';
import { member, requireUser } from './access';
import { type Account, accounts, follows } from './schema';
import { closeSessionsOf } from './sessions';

type Settlement = (leaving: Account) => unknown;

const settlements: Settlement[] = [];

/**
 * Whatever references an account is deleted with it. This is for what the foreign keys cannot do, such as handing a group on:
 * `settle` runs while the account is still whole; a function that it returns runs once the account is gone.
 */
export const onAccountDeletion = (settle: Settlement) => settlements.push(settle);

const checks: Settlement[] = [];

/** For a `check` that refuses to let somebody go, with a `Refusal`. */
export const beforeAccountDeletion = (check: Settlement) => checks.push(check);

type Attached = (leaving: Account) => Rows[];

const attached: Attached[] = [({ id }) => [{ table: follows, where: eq(follows.followed_sub, id) }]];

/** For what others add to a popular account by the ten thousand. It goes first, little by little. */
export const attachedToAccount = (rowsOf: Attached) => attached.push(rowsOf);

function deleteAccount(leaving: Account) {
  for (const check of checks) check(leaving);
  const followUps = settlements.map((settle) => settle(leaving));
  const files = db.select({ key: media.key }).from(media).where(eq(media.owner_sub, leaving.id)).all();
  for (const { key } of files) deleteMedia(key);
  closeSessionsOf(leaving.id);
  db.delete(accounts).where(eq(accounts.id, leaving.id)).run();
  for (const followUp of followUps) if (typeof followUp === 'function') followUp();
  deleteMailOf(leaving.id);
}

/** A lost answer cannot be kept for somebody who is gone: the page then sees that it is signed out. */
async function leave(c: Context) {
  c.header('Cache-Control', 'no-store');
  c.header('Clear-Site-Data', '"cache"'); // as when signing out
  const leaving = requireUser(c);
  for (const check of checks) check(leaving);
  await deleteLittleByLittle(attached.flatMap((rowsOf) => rowsOf(leaving)));
  return write<{ ok: true }>(c, () => {
    deleteAccount(requireUser(c));
    return { ok: true };
  });
}

export const deletionRoutes = new Hono()
  .delete('/api/account', member, leave)

  .post('/api/conta/excluir', member, async (c) => {
    const { confirmar } = await readBody(c, { confirmar: text(20) });
    if (confirmar !== 'excluir') throw new Refusal(200, 'Para excluir a conta, confirme com a palavra “excluir”.'); // the page shows the text of no other status
    return leave(c);
  });
