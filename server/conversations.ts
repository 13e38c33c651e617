import { Hono } from 'hono';
import { member } from './accounts';
import { fields, Refusal, text } from './fields';
import { personOr404 } from './people';
import { Collection } from './store';

/** Two people who can write to each other. There is one for each pair. */
interface Conversation {
  id: number;
  subs: [string, string];
  created_at: number;
}

export const conversations = new Collection<Conversation>('conversations');

/** The conversation of two people, begun if they have none yet. */
const conversationOf = (one: string, other: string) =>
  conversations.find(({ subs }) => subs.includes(one) && subs.includes(other)) ??
  conversations.add({ subs: [one, other], created_at: Date.now() });

export const conversationRoutes = new Hono().post('/api/conversations', async (c) => {
  const me = member(c);
  const { sub } = await fields(c, { sub: text(60) });
  if (sub === me.id) throw new Refusal(400, 'Escolha outra pessoa para conversar.');
  return c.json({ convId: conversationOf(me.id, personOr404(me, sub).id).id });
});
