import { and, count, desc, eq, gte, type SQL, sql, sum } from 'drizzle-orm';
import type { Audiencia, Contagem } from '../../../client/admin/audience/records';
import { brazilianDay, startOfBrazilianDay } from '../../../common/dates';
import { DAY_MS } from '../../../common/time';
import { accounts, acquisitions, browsers, dayOf, visitCounts, visitSessions, visits } from '../../accounts/schema';
import { countRowsWhere, db } from '../../core/db';
import { channelOf } from '../users/list';

const MAX_LISTED = 12;
const MAX_RECENT = 100;
const MAX_SIGNUPS = 200;
const RECENT_MS = 3 * DAY_MS;

export const dayText = (day: number) => new Date(day * DAY_MS).toISOString().slice(0, 10);

/** Accounts that have looked at something since then. */
export const countActive = (since: number, where?: SQL) =>
  countRowsWhere(
    accounts,
    and(where, sql`exists (select 1 from ${visits} v where v.account_sub = ${accounts.id} and v.created_at >= ${since})`),
  );

/** How many accounts were made on each day in Brazil. */
export function signupsByDay(since: number) {
  const day = sql<number>`${sql.raw(dayOf('created_at'))}`;
  const rows = db.select({ day, n: count() }).from(accounts).where(gte(accounts.created_at, since)).groupBy(day).all();
  return new Map(rows.map((row) => [row.day, row.n]));
}

function countBy(kind: (typeof visitCounts.$inferSelect)['kind'], firstDay: number): Contagem[] {
  const n = sum(visitCounts.n).mapWith(Number);
  return db
    .select({ nome: visitCounts.name, n })
    .from(visitCounts)
    .where(and(eq(visitCounts.kind, kind), gte(visitCounts.day, firstDay)))
    .groupBy(visitCounts.name)
    .orderBy(desc(n))
    .limit(MAX_LISTED)
    .all();
}

function countByDay(kind: (typeof visitCounts.$inferSelect)['kind'], firstDay: number) {
  const rows = db
    .select({ day: visitCounts.day, n: sum(visitCounts.n).mapWith(Number) })
    .from(visitCounts)
    .where(and(eq(visitCounts.kind, kind), gte(visitCounts.day, firstDay)))
    .groupBy(visitCounts.day)
    .all();
  return new Map(rows.map(({ day, n }) => [day, n]));
}

/** Today and the days before it. */
export function readAudience(days: number): Audiencia {
  const since = startOfBrazilianDay(Date.now()) - (days - 1) * DAY_MS;
  const firstDay = brazilianDay(since);
  const [views, people, signups] = [countByDay('device', firstDay), countByDay('visitors', firstDay), signupsByDay(since)];
  const serie = Array.from({ length: days }, (_, i) => {
    const day = firstDay + i;
    return { day: dayText(day), views: views.get(day) ?? 0, visitors: people.get(day) ?? 0, signups: signups.get(day) ?? 0 };
  });
  const visitas = serie.reduce((all, one) => all + one.views, 0);
  const sessoes = countRowsWhere(visitSessions, gte(visitSessions.last_at, since));
  const { day: _, ...hoje } = serie.at(-1) ?? { day: '', views: 0, visitors: 0, signups: 0 };
  return {
    desde: dayText(firstDay),
    resumo: {
      visitas,
      mediaDiaria: Math.round(visitas / days),
      visitantes: countRowsWhere(browsers, gte(browsers.last_at, since)),
      baseDeVisitantes: countRowsWhere(browsers),
      sessoes,
      paginasPorVisita: sessoes && Math.round((visitas / sessoes) * 10) / 10,
      ativos: countActive(since),
      novos: serie.reduce((all, one) => all + one.signups, 0),
    },
    hoje,
    dispositivos: countBy('device', firstDay),
    navegadores: countBy('browser', firstDay),
    sistemas: countBy('system', firstDay),
    origens: listSources(since),
    paginas: countBy('path', firstDay),
    serie,
    recentes: listRecentVisits(),
    cadastros: listSignups(since),
  };
}

/** How the browsers of the period had first come here. */
const listSources = (since: number): Contagem[] =>
  db
    .select({ nome: browsers.source, n: count() })
    .from(browsers)
    .where(gte(browsers.last_at, since))
    .groupBy(browsers.source)
    .orderBy(desc(count()))
    .limit(MAX_LISTED)
    .all()
    .map(({ nome, n }) => ({ nome: nome || 'direto', n }));

const listRecentVisits = () =>
  db
    .select({
      created_at: visits.created_at,
      name: accounts.name,
      path: visits.path,
      device: visits.device,
      browser: visits.browser,
      source: visits.source,
    })
    .from(visits)
    .leftJoin(accounts, eq(accounts.id, visits.account_sub))
    .where(gte(visits.created_at, Date.now() - RECENT_MS))
    .orderBy(desc(visits.created_at))
    .limit(MAX_RECENT)
    .all();

const listSignups = (since: number) =>
  db
    .select({
      created_at: accounts.created_at,
      name: accounts.name,
      sub: accounts.id,
      origin: acquisitions,
    })
    .from(accounts)
    .leftJoin(acquisitions, eq(acquisitions.account_sub, accounts.id))
    .where(gte(accounts.created_at, since))
    .orderBy(desc(accounts.created_at))
    .limit(MAX_SIGNUPS)
    .all()
    .map(({ origin, ...account }) => ({
      ...account,
      source: origin && channelOf(origin),
      device: origin?.device ?? null,
      utm_source: origin?.utm_source ?? null,
    }));
