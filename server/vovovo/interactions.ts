import { and, desc, eq, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { VovovoCounts, VovovoInteracoes } from '../../client/vovovo/records';
import { member, requireUser } from '../accounts/access';
import { type Account, accounts } from '../accounts/schema';
import { findConversationId } from '../conversations/messages/conversations';
import { db } from '../core/db';
import { cardsFor } from './cards';
import { profileOf } from './profiles';
import { datingArrows, datingLikes, datingProfiles } from './schema';
import { isShownTo, refuseMinor } from './visible';

/** Each list names so many, the latest; the counters count all. */
const MAX_LISTED = 100;

const hasArrow = (from: unknown, to: unknown) =>
  sql`exists (select 1 from ${datingArrows} as a where a.from_sub = ${from} and a.to_sub = ${to})`;

/** Who reached out to the viewer, each person in one list only: an arrow says more than a like, and a match more than an arrow. */
const LISTS = {
  matches: { table: datingArrows, where: (me: string) => hasArrow(me, datingArrows.from_sub) },
  flechadas: { table: datingArrows, where: (me: string) => sql`not ${hasArrow(me, datingArrows.from_sub)}` },
  curtidas: {
    table: datingLikes,
    where: (me: string) => sql`not ${hasArrow(me, datingLikes.from_sub)} and not ${hasArrow(datingLikes.from_sub, me)}`,
  },
};

/** The latest in one of the lists, and how many there are in all. */
function readList({ id }: Account, list: keyof typeof LISTS, limit: number) {
  const { table, where } = LISTS[list];
  const rows = db
    .select({ sub: table.from_sub, total: sql<number>`count(*) over ()` })
    .from(table)
    .innerJoin(accounts, eq(accounts.id, table.from_sub))
    .innerJoin(datingProfiles, eq(datingProfiles.account_sub, table.from_sub))
    .where(and(eq(table.to_sub, id), where(id), isShownTo(id)))
    .orderBy(desc(table.created_at))
    .limit(limit)
    .all();
  return { subs: rows.map(({ sub }) => sub), total: rows[0]?.total ?? 0 };
}

export const countsOf = (viewer: Account): VovovoCounts => ({
  curtidas: readList(viewer, 'curtidas', 1).total,
  flechadas: readList(viewer, 'flechadas', 1).total,
  matches: readList(viewer, 'matches', 1).total,
});

export const datingInteractionRoutes = new Hono().get('/api/vovovo/interactions', member, (c) => {
  const viewer = requireUser(c);
  refuseMinor(viewer);
  const ownProfile = profileOf(viewer.id);
  const [matches, arrows, likes] = [
    readList(viewer, 'matches', MAX_LISTED),
    readList(viewer, 'flechadas', MAX_LISTED),
    readList(viewer, 'curtidas', MAX_LISTED),
  ];
  return c.json<VovovoInteracoes>({
    matches: cardsFor(viewer, ownProfile, matches.subs).map((card) => ({ ...card, convId: findConversationId(viewer.id, card.sub) })),
    flechadasRecebidas: cardsFor(viewer, ownProfile, arrows.subs),
    curtidasRecebidas: cardsFor(viewer, ownProfile, likes.subs),
    counts: { curtidas: likes.total, flechadas: arrows.total, matches: matches.total },
  });
});
