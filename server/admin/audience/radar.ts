import { and, count, desc, eq, gt, gte, sql, sum } from 'drizzle-orm';
import type { CidadeRadar, Radar } from '../../../client/admin/radar/records';
import { startOfBrazilianDay } from '../../../common/dates';
import { DAY_MS, HOUR_MS, WEEK_MS } from '../../../common/time';
import { mayDealWith } from '../../accounts/blocks';
import { cities, cityOf } from '../../accounts/cities';
import { accounts } from '../../accounts/schema';
import { countPresent } from '../../conversations/rooms/presence';
import { groupMessages, groups } from '../../conversations/schema';
import { countRowsWhere, db } from '../../core/db';
import { isOnAir } from '../../feed/ads';
import { brands, posts } from '../../feed/schema';
import { findChannel } from '../../radio/channels';
import { findLive, occupiedChannels } from '../../radio/on-air';
import { drivers } from '../../trazi/drivers/schema';
import { countFreeDrivers, isAtWork } from '../../trazi/rides/free-drivers';

const MAX_GROUPS = 12;
/** Who has not been heard of for longer is listening no more. */
const LISTENING_MS = 90_000;

/** Cities in which somebody lives, writes, talks or drives. */
export function citiesWithData(): CidadeRadar[] {
  const someIn = (table: typeof accounts | typeof posts | typeof groups | typeof drivers) =>
    sql`exists (select 1 from ${table} where ${table.city} = one.value)`;
  const found = db.all<{ slug: string }>(sql`
    select one.value as slug from json_each(${JSON.stringify(cities.map(({ slug }) => slug))}) as one
    where ${someIn(accounts)} or ${someIn(posts)} or ${someIn(groups)} or ${someIn(drivers)} order by one.key`);
  return found.map(({ slug }) => ({ slug, nome: cityOf(slug)?.name ?? slug }));
}

export const readRadar = (city: string): Radar => ({
  grupos: readGroups(city),
  radio: readRadio(city),
  trazi: {
    livres: countFreeDrivers(city),
    online: countRowsWhere(drivers, and(eq(drivers.city, city), isAtWork(), mayDealWith(undefined, drivers.account_sub))),
  },
  marcas: readBrands(),
  posts: readPosts(city),
  novos: { ultimas24: countNewcomers(city, DAY_MS), dias7: countNewcomers(city, WEEK_MS), dias30: countNewcomers(city, 30 * DAY_MS) },
});

/** A group is active when somebody wrote in it within a week. */
function readGroups(city: string): Radar['grupos'] {
  const here = eq(groups.city, city);
  const all = db
    .select({ total: count(), membros: sum(groups.member_count).mapWith(Number) })
    .from(groups)
    .where(here)
    .get();
  const lista = db
    .select({
      id: groups.id,
      nome: groups.name,
      membros: groups.member_count,
      // Written out: in a selected column Drizzle leaves the table's name away, and "id" would be the message's.
      ultima: sql<number | null>`(select m.created_at from ${groupMessages} m where m.group_id = "groups"."id" order by m.id desc limit 1)`,
    })
    .from(groups)
    .where(here)
    .orderBy(desc(groups.active_at))
    .limit(MAX_GROUPS)
    .all();
  return {
    ativos: countRowsWhere(groups, and(here, gt(groups.week_messages, 0))),
    total: all?.total ?? 0,
    membros: all?.membros ?? 0,
    lista: lista.map(({ id, ...group }) => ({ ...group, presentes: countPresent(id) })),
  };
}

/** People in the city's own channels, and those who live there and listen to another. Only the city's are named: others are private, or of everybody. */
function readRadio(city: string): Radar['radio'] {
  const heard = (key: string) =>
    [...(findLive(key)?.listeners ?? [])].filter(({ seenAt }) => seenAt > Date.now() - LISTENING_MS).map(({ sub }) => sub);
  const channels = occupiedChannels().map((key) => ({ key, subs: new Set(heard(key)), isLocal: key.split(':')[1] === city }));
  const local = channels.filter(({ isLocal, subs }) => isLocal && subs.size);
  const elsewhere = channels.filter(({ isLocal }) => !isLocal).flatMap(({ subs }) => [...subs]);
  const residents = db.all<{ id: string }>(
    sql`select a.id from json_each(${JSON.stringify(elsewhere)}) as one join ${accounts} a on a.id = one.value where a.city = ${city}`,
  );
  return {
    ouvintes: new Set([...local.flatMap(({ subs }) => [...subs]), ...residents.map(({ id }) => id)]).size,
    canais: local.map(({ key, subs }) => ({ canal: findChannel(key)?.nome ?? key, ouvintes: subs.size })),
  };
}

/** Sponsors are the same in every city. */
function readBrands(): Radar['marcas'] {
  const lista = db
    .select({ nome: brands.name, slot: brands.slot, views: brands.views, cliques: brands.clicks, fim: brands.ends_at })
    .from(brands)
    .where(isOnAir(brands))
    .orderBy(desc(brands.views))
    .all();
  const add = (counter: 'views' | 'cliques') => lista.reduce((all, brand) => all + brand[counter], 0);
  return { views: add('views'), cliques: add('cliques'), no_ar: lista.length, lista };
}

function readPosts(city: string): Radar['posts'] {
  const now = Date.now();
  const thisHour = Math.floor(now / HOUR_MS);
  // The "+" makes it read the last hours by their index, and not all that was ever posted in the city.
  const here = (since: number) => and(gte(posts.created_at, since), sql`+${posts.city} = ${city}`);
  const hour = sql<number>`${posts.created_at} / ${sql.raw(String(HOUR_MS))}`;
  const rows = db
    .select({ hour, n: count() })
    .from(posts)
    .where(here((thisHour - 23) * HOUR_MS))
    .groupBy(hour)
    .all();
  const byHour = new Map(rows.map((row) => [row.hour, row.n]));
  const hours = Array.from({ length: 24 }, (_, i) => thisHour - 23 + i);
  const countSince = (since: number) => countRowsWhere(posts, here(since));
  return {
    ultimas24: countSince(now - DAY_MS),
    hoje: countSince(startOfBrazilianDay(now)),
    porHora: hours.map((at) => ({ hora: (at * HOUR_MS - startOfBrazilianDay(at * HOUR_MS)) / HOUR_MS, n: byHour.get(at) ?? 0 })),
  };
}

const countNewcomers = (city: string, withinMs: number) =>
  countRowsWhere(accounts, and(eq(accounts.city, city), gte(accounts.created_at, Date.now() - withinMs)));
