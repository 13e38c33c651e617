import { and, count, desc, eq, exists, gt, inArray, isNotNull, or, type SQL, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/sqlite-core';
import { Hono } from 'hono';
import type { Group as ListedGroup } from '../../../client/conversations/records';
import type { Found, GrupoResumo } from '../../../client/feed/records';
import type { REGIOES } from '../../../common/rooms';
import { WEEK_MS } from '../../../common/time';
import { anybody, currentUser } from '../../accounts/access';
import { blockedSubs, isListedFor, mayDealWith } from '../../accounts/blocks';
import { cities } from '../../accounts/cities';
import { attachedToAccount } from '../../accounts/deletion';
import { onLeaving } from '../../accounts/leaving';
import { type Account, accounts } from '../../accounts/schema';
import { db } from '../../core/db';
import { groupMembers, groupMessages, groupSearch, groups } from '../schema';
import { notBarred } from './authors';
import { mayRead } from './groups';
import { countPresent, occupiedRooms, presenceRank } from './presence';

/** The rest of the open rooms are found by their filters and by search. */
export const MAX_LISTED_ROOMS = 60;
/** All of them, as far as anybody has so many. */
const MAX_OWN_GROUPS = 1_000_000;

const STATES_BY_REGION: Record<(typeof REGIOES)[number], string[]> = {
  Sudeste: ['SP', 'RJ', 'MG', 'ES'],
  Sul: ['PR', 'SC', 'RS'],
  Nordeste: ['BA', 'SE', 'AL', 'PE', 'PB', 'RN', 'CE', 'PI', 'MA'],
  'Centro-Oeste': ['MT', 'MS', 'GO', 'DF'],
  Norte: ['AM', 'PA', 'AC', 'RO', 'RR', 'AP', 'TO'],
};

/** Ids as one parameter, so that the statement is the same for any number of them. */
const hasIdIn = (ids: number[]) => sql`${groups.id} in (select value from json_each(${JSON.stringify(ids)}))`;

const membershipsOf = (viewer: Account | undefined, ...conditions: SQL[]) =>
  db
    .select({ id: groupMembers.group_id })
    .from(groupMembers)
    .where(and(eq(groupMembers.account_sub, viewer?.id ?? ''), ...conditions));

const isReadableBy = (viewer: Account | undefined) =>
  or(eq(groups.tipo, 'publica'), exists(membershipsOf(viewer, eq(groupMembers.group_id, groups.id))));

/** A group for the whole country belongs to every city. */
const isInCities = (slugs: string[]) => inArray(groups.city, [...slugs, 'todas']);

function isInRegion(region: string) {
  const states = new Map(Object.entries(STATES_BY_REGION)).get(region) ?? [];
  return isInCities(cities.filter(({ uf }) => uf && states.includes(uf)).map(({ slug }) => slug));
}

const last = alias(groupMessages, 'last');

/** Whom the viewer does not meet in any room. */
const hiddenFrom = (viewer: Account | undefined) => blockedSubs(viewer?.id ?? '');

/**
 * How much was written in a group this week, and when last. What hidden people write in a private group does not count: among three, a
 * number or an order that changes says who it was.
 */
function messagesWithout(hidden: Set<string>) {
  if (!hidden.size) return { inWeek: sql<number>`${groups.week_messages}` };
  const isHidden = sql`m.author_sub in (select value from json_each(${JSON.stringify([...hidden])}))`;
  const ofGroup = sql`from ${groupMessages} as m where m.group_id = ${groups}.id`;
  const hiddenInWeek = sql`(select count(*) ${ofGroup} and ${isHidden} and m.created_at > ${Date.now() - WEEK_MS})`;
  const lastAt = sql`coalesce((select m.created_at ${ofGroup} and not ${isHidden} order by m.id desc limit 1), ${groups.created_at})`;
  return {
    inWeek: sql<number>`iif(${groups.tipo} = 'privada', ${groups.week_messages} - ${hiddenInWeek}, ${groups.week_messages})`,
    lastAt: sql<number>`iif(${groups.tipo} = 'privada', ${lastAt}, ${groups.active_at})`,
  };
}

/** Groups with their member count and the last message that the viewer may read, in the order of `ids`. */
function loadGroups(viewer: Account | undefined, ids: number[], hidden: Set<string>) {
  const lastVisibleId = db
    .select({ id: groupMessages.id })
    .from(groupMessages)
    .where(
      and(
        eq(groupMessages.group_id, groups.id),
        notBarred(groupMessages.visitor_id),
        // An open room's last message is there for everybody who reads the list, a private group's for its members.
        sql`case ${groups.tipo} when 'privada' then ${mayDealWith(viewer?.id, groupMessages.author_sub)} else ${isListedFor(viewer?.id, groupMessages.author_sub)} end`,
      ),
    )
    .orderBy(desc(groupMessages.id))
    .limit(1);
  const { id, name, about, city, tipo, tema, kind } = groups;
  return db
    .select({
      ...{ id, name, about, city, tipo, tema, kind },
      week_messages: messagesWithout(hidden).inWeek,
      members: groups.member_count,
      last_message: sql<string>`coalesce(${last.body}, '')`,
      last_author: sql<string>`coalesce(${last.nickname}, ${accounts.name}, '')`,
      last_visitor: last.visitor_id,
      last_picture: accounts.picture,
    })
    .from(groups)
    .leftJoin(last, and(eq(last.id, lastVisibleId), isReadableBy(viewer)))
    .leftJoin(accounts, eq(accounts.id, last.author_sub))
    .where(hasIdIn(ids))
    .all()
    .sort((one, other) => ids.indexOf(one.id) - ids.indexOf(other.id));
}

/**
 * Groups as lists and the room page show them, in the order of `ids`. How many are in a private one is for its members: whoever is
 * blocked there would read it signed out.
 */
export function describeGroups(viewer: Account | undefined, ids: number[]): ListedGroup[] {
  const hidden = hiddenFrom(viewer);
  return loadGroups(viewer, ids, hidden).map(({ week_messages, last_author, last_visitor, last_picture, ...group }) => ({
    ...group,
    online: mayRead(group, viewer?.id) ? countPresent(group.id, hidden) : 0,
  }));
}

/** In an open room, one person who writes on and on counts no more than the people who belong to it. */
const activity = (hidden: Set<string>) =>
  sql<number>`case ${groups.tipo} when 'publica' then min(${groups.week_messages}, ${groups.member_count}) else ${messagesWithout(hidden).inWeek} end`;

/**
 * Ids of the groups that meet a condition: those with most people present first, then by `weight`, highest first. Without one,
 * that is the column by which they are searched.
 */
function rankGroups(
  hidden: Set<string>,
  condition: SQL | undefined,
  column: typeof groups.active_at | typeof groups.week_messages,
  limit: number,
  weight?: SQL<number>,
) {
  const select = (...conditions: SQL[]) =>
    db
      .select({ id: groups.id, rank: weight ?? column })
      .from(groups)
      .where(and(condition, ...conditions));
  // Presence is not in the database, so the occupied rooms are candidates beside the highest ones.
  const occupied = occupiedRooms();
  const candidates = [
    ...select()
      .orderBy(desc(column))
      .limit(weight ? 4 * limit : limit)
      .all(),
    ...(occupied.length ? select(hasIdIn(occupied)).all() : []),
  ];
  return [...new Map(candidates.map(({ id, rank }) => [id, rank]))]
    .map(([id, rank]) => ({ id, rank, online: presenceRank(id, hidden) }))
    .sort((one, other) => other.online - one.online || other.rank - one.rank || other.id - one.id)
    .slice(0, limit)
    .map(({ id }) => id);
}

/** The groups of a city ("todas": of the whole country) where most is going on, as one viewer may see them. */
export function busyGroups(viewer: Account | undefined, city: string, limit: number): GrupoResumo[] {
  const hidden = hiddenFrom(viewer);
  const ids = rankGroups(
    hidden,
    and(isReadableBy(viewer), city === 'todas' ? undefined : eq(groups.city, city)),
    groups.week_messages,
    limit,
    activity(hidden),
  );
  if (!ids.length) return [];
  return loadGroups(viewer, ids, hidden).map(
    ({ id, name, tipo, members, week_messages, last_message, last_author, last_visitor, last_picture }) => ({
      id,
      nome: name,
      online: countPresent(id, hidden),
      membros: members,
      mensagens: week_messages,
      previa: tipo === 'publica' ? last_message : '',
      // A visitor may have taken a member's name, and outside the room nothing else would tell them apart.
      autor: tipo === 'publica' ? (last_visitor ? 'Visitante' : last_author) : '',
      foto: tipo === 'publica' ? last_picture : null,
    }),
  );
}

/** Open rooms and the viewer's own groups whose name or description holds what was typed, the largest first. */
export const searchGroups = (viewer: Account | undefined, query: string, limit: number): Found['groups'] =>
  db
    .select({ id: groups.id, name: groups.name, city: groups.city, members: groups.member_count })
    .from(groupSearch.table)
    .innerJoin(groups, groupSearch.on)
    .where(and(groupSearch.matches(query), isReadableBy(viewer)))
    .orderBy(desc(groups.member_count))
    .limit(limit)
    .all();

/** A job: takes the messages that are older than a week out of `week_messages`. */
export function recountWeekMessages() {
  const recent = db
    .select({ group_id: groupMessages.group_id, total: count().as('total') })
    .from(groupMessages)
    .where(and(gt(groupMessages.created_at, Date.now() - WEEK_MS), isNotNull(groupMessages.author_sub)))
    .groupBy(sql`+${groupMessages.group_id}`) // the "+" makes it read the week by its index, and not every message by group
    .as('recent');
  db.update(groups).set({ week_messages: 0 }).where(gt(groups.week_messages, 0)).run();
  db.update(groups)
    .set({ week_messages: sql`${recent.total}` })
    .from(recent)
    .where(eq(groups.id, recent.group_id))
    .run();
}

attachedToAccount(({ id }) => [{ table: groupMessages, where: eq(groupMessages.author_sub, id) }]);
onLeaving((_, way) => (way === 'deleted' ? recountWeekMessages : null));

export const groupListRoutes = new Hono()
  /** Open rooms for everybody, private groups for their members. */
  .get('/api/groups', anybody, (c) => {
    const viewer = currentUser(c);
    const { tipo, city, tema, meus, region } = c.req.query();
    const onlyOwn = meus || tipo === 'privada';
    const condition = and(
      onlyOwn ? inArray(groups.id, membershipsOf(viewer)) : isReadableBy(viewer),
      tipo ? sql`${groups.tipo} = ${tipo}` : undefined,
      city && city !== 'todas' ? isInCities([city]) : undefined,
      tema ? eq(groups.tema, tema) : undefined,
      region ? isInRegion(region) : undefined,
    );
    const hidden = hiddenFrom(viewer);
    const limit = onlyOwn ? MAX_OWN_GROUPS : MAX_LISTED_ROOMS;
    const ids = rankGroups(hidden, condition, groups.active_at, limit, messagesWithout(hidden).lastAt);
    return c.json<{ groups: ListedGroup[] }>({ groups: describeGroups(viewer, ids) });
  });
