import { type Account, accounts } from '../accounts/accounts';
import { isBlockedPair } from '../accounts/people';
import { type Notice, notify } from './notices';

/** Tells everybody whose "@handle" stands in a text, except those who hear of it anyway. */
export function notifyMentioned(author: Account, body: string, about: Pick<Notice, 'entity' | 'entity_id'>, informed: string[] = []) {
  const handles = new Set(Array.from(body.matchAll(/(?<![\w@])@([\w.]{2,30})/g), ([, handle]) => handle?.toLowerCase()));
  if (!handles.size) return;
  for (const { id, username } of accounts.all()) {
    if (handles.has(username.toLowerCase()) && !informed.includes(id) && !isBlockedPair(author.id, id))
      notify(id, 'mention', author, { ...about, text: body });
  }
}
