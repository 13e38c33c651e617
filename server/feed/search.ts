import { Hono } from 'hono';
import type { Found } from '../../client/feed/records';
import { type Account, accounts, currentUser } from '../accounts/accounts';
import { isBlockedPair, personFor } from '../accounts/people';
import { groups } from '../conversations/rooms/groups';
import { cleanText } from '../core/fields';
import { eventCard } from '../local/events';
import { professionalCard } from '../local/professionals';
import { marketCard } from '../market/listings';
import { postFor, posts } from './posts';

/** Text as a search compares it: without accents and capitals. */
const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

/** Gives a test that a text passes when all of the words are in it, in any order. */
export function createMatcher(query: string) {
  const words = plain(query).split(/\s+/).filter(Boolean);
  return (...texts: string[]) => {
    const all = plain(texts.join(' '));
    return words.every((word) => all.includes(word));
  };
}

function findPeople(viewer: Account | undefined, query: string) {
  const holds = createMatcher(query);
  const begins = ({ name }: Account) => Number(plain(name).startsWith(plain(query)));
  return accounts
    .filter(({ id, name, username, blocked }) => !blocked && !isBlockedPair(viewer?.id, id) && holds(name, `@${username}`))
    .sort((one, other) => begins(other) - begins(one))
    .map((account) => personFor(viewer, account));
}

function findGroups(viewer: Account | undefined, query: string) {
  const holds = createMatcher(query);
  return groups
    .filter(({ tipo, members }) => tipo === 'publica' || (!!viewer && members.includes(viewer.id)))
    .filter(({ name, about }) => holds(name, about))
    .map(({ id, name, city, members }) => ({ id, name, city, members: members.length }))
    .sort((one, other) => other.members - one.members);
}

/** A post is also found by what it asks or announces. */
function findPosts(viewer: Account | undefined, query: string) {
  const holds = createMatcher(query);
  return posts
    .filter(({ author_sub, body, poll, market, professional, event }) => {
      const { name = '', title = '', services_tags = '' } = professionalCard(professional) ?? {};
      const subjects = [poll?.question, marketCard(market)?.title, eventCard(event)?.title, name, title, services_tags];
      return !isBlockedPair(viewer?.id, author_sub) && holds(body, ...subjects.map((subject) => subject ?? ''));
    })
    .reverse();
}

/** How many of each are shown beside the others, and how many alone. */
const FEW = 5;
const MANY = 30;

export const searchRoutes = new Hono().get('/api/search', (c) => {
  const viewer = currentUser(c);
  const query = cleanText(c.req.query('q') ?? '').slice(0, 80);
  const kind = c.req.query('tipo') || 'tudo';
  const some = <T>(name: string, find: (viewer: Account | undefined, query: string) => T[], few = FEW) =>
    query.length >= 2 && (kind === 'tudo' || kind === name) ? find(viewer, query).slice(0, kind === 'tudo' ? few : MANY) : [];
  return c.json<Found>({
    users: some('pessoas', findPeople),
    groups: some('grupos', findGroups),
    posts: some('publicacoes', findPosts, 2 * FEW).map((post) => postFor(viewer, post)),
  });
});
