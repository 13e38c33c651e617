import { Hono } from 'hono';
import type { Contact, ConvAbertura } from '../../../client/conversations/records';
import { type Account, accounts, requireUser } from '../../accounts/accounts';
import { cityOf } from '../../accounts/cities';
import { follows, isBlockedPair, isFollowing, personOr404 } from '../../accounts/people';
import { fields, oneOf, Refusal, text } from '../../core/fields';
import { Collection } from '../../core/store';
import { createMatcher } from '../../feed/search';

/** Two people who can write to each other. There is one for each pair; the first of them began it. */
export interface Conversation {
  id: number;
  subs: [string, string];
  created_at: number;
}

export const conversations = new Collection<Conversation>('conversations');

const conversationBetween = (one: string, other: string) => conversations.find(({ subs }) => subs.includes(one) && subs.includes(other));

/** The conversation of two people, begun if they have none yet. */
export const conversationOf = (one: string, other: string) =>
  conversationBetween(one, other) ?? conversations.add({ subs: [one, other], created_at: Date.now() });

export const peerOf = ({ subs }: Conversation, sub: string) => (subs[0] === sub ? subs[1] : subs[0]);

/** The conversations of somebody, without those of people who blocked each other. */
export const conversationsOf = (sub: string) =>
  conversations.filter((conversation) => conversation.subs.includes(sub) && !isBlockedPair(sub, peerOf(conversation, sub)));

/** A conversation of the one who asks. Nobody learns whether somebody else's exists. */
export function conversationFor(me: Account, id: number | string) {
  const found = conversations.get(Number(id));
  if (!found?.subs.includes(me.id) || isBlockedPair(me.id, peerOf(found, me.id)))
    throw new Refusal(404, 'Esta conversa não está mais aqui.');
  return found;
}

const FILTERS = ['todos', 'seguindo', 'seguidores', 'favoritos'] as const;

/** Who may begin a conversation with somebody: `id` is the somebody. */
const preferences = new Collection<{ id: string; contact_filter: (typeof FILTERS)[number] }>('message-preferences');

/** Nothing marks favourites yet, so they are those who follow each other. */
function mayBegin(me: Account, { id }: Account) {
  const [follower, followed] = [isFollowing(me.id, id), isFollowing(id, me.id)];
  const allowed = { todos: true, seguindo: followed, seguidores: follower, favoritos: follower && followed };
  return allowed[preferences.get(id)?.contact_filter ?? 'todos'];
}

function begin(me: Account, sub: string) {
  if (sub === me.id) throw new Refusal(400, 'Escolha outra pessoa para conversar.');
  const peer = personOr404(me, sub);
  if (!conversationBetween(me.id, sub) && !mayBegin(me, peer))
    throw new Refusal(403, `${peer.name} escolheu quem pode começar uma conversa, e você não está na lista.`);
  return conversationOf(me.id, sub).id;
}

/** People whom somebody knows: who they wrote with, who they follow, and who follows them. */
const knownTo = ({ id }: Account) =>
  new Set([
    ...conversationsOf(id).map((conversation) => peerOf(conversation, id)),
    ...follows.filter(({ from }) => from === id).map(({ to }) => to),
    ...follows.filter(({ to }) => to === id).map(({ from }) => from),
  ]);

/** How many people a list of contacts holds. */
const CONTACTS = 60;

export const conversationRoutes = new Hono()
  .post('/api/conversations', async (c) => {
    const me = requireUser(c);
    const { sub } = await fields(c, { sub: text(60) });
    try {
      return c.json<ConvAbertura>({ convId: begin(me, sub) });
    } catch (error) {
      if (error instanceof Refusal) return c.json<ConvAbertura>({ error: error.message }); // every screen looks for it in the reply
      throw error;
    }
  })

  .get('/api/dm/contacts', (c) => {
    const me = requireUser(c);
    const query = c.req.query('q')?.trim();
    const holds = query && createMatcher(query);
    const known = knownTo(me);
    const contacts = accounts
      .filter(({ id, blocked }) => id !== me.id && !blocked && !isBlockedPair(me.id, id))
      .filter(({ id, name, username }) => (holds ? holds(name, `@${username}`) : known.has(id)))
      .sort((one, other) => Number(known.has(other.id)) - Number(known.has(one.id)) || one.name.localeCompare(other.name, 'pt-BR'))
      .slice(0, CONTACTS)
      .map(({ id, name, picture, city }): Contact => ({ sub: id, name, picture, city: cityOf(city)?.name ?? '' }));
    return c.json({ contacts });
  })

  .get('/api/dm/prefs', (c) => c.json({ contact_filter: preferences.get(requireUser(c).id)?.contact_filter ?? 'todos' }))

  .put('/api/dm/prefs', async (c) => {
    const me = requireUser(c);
    const { contact_filter } = await fields(c, { contact_filter: oneOf(...FILTERS) });
    preferences.remove(me.id);
    preferences.add({ id: me.id, contact_filter });
    return c.json({ contact_filter });
  });
