import { findByHandle, mentionsIn } from '../accounts/handles';
import type { Account } from '../accounts/schema';
import { notify, type Subject } from './notices';

/** One text would otherwise ring a thousand bells. */
const MAX_MENTIONS = 50;

/** Notifies those whose "@handle" stands in a text, except those in `informed`, who get another notice about it. */
export function notifyMentioned(author: Account, body: string, about: Omit<Subject, 'text' | 'quote'>, informed: string[] = []) {
  const mentioned = new Set([...new Set(mentionsIn(body))].slice(0, MAX_MENTIONS).map((handle) => findByHandle(handle)?.id));
  for (const id of mentioned) if (id && !informed.includes(id)) notify(id, 'mention', author, { ...about, quote: body });
}
