import { and, count, desc, gte, lt, sql } from 'drizzle-orm';
import type { Metricas } from '../../../client/admin/audience/records';
import { startOfBrazilianDay } from '../../../common/dates';
import { DAY_MS, WEEK_MS } from '../../../common/time';
import { cityOf } from '../../accounts/cities';
import { accounts, hasSignedUp } from '../../accounts/schema';
import { countRowsWhere, db } from '../../core/db';
import { posts } from '../../feed/schema';
import { countActive, dayText, signupsByDay } from './audience';

const DAYS = 30;

export function readMetrics(): Metricas {
  const now = Date.now();
  const since = startOfBrazilianDay(now) - (DAYS - 1) * DAY_MS;
  const porCidade = db
    .select({ city: posts.city, n: count() })
    .from(posts)
    .where(gte(posts.created_at, now - DAYS * DAY_MS))
    .groupBy(sql`+${posts.city}`) // the "+" makes it read the month by its index, and not every post by city
    .orderBy(desc(count()))
    .all();
  // Whoever joined one to two weeks ago and was here in the last week has come back.
  const cohort = and(gte(accounts.created_at, now - 2 * WEEK_MS), lt(accounts.created_at, now - WEEK_MS));
  const cohortTotal = countRowsWhere(accounts, cohort);
  const cohortRetidos = countActive(now - WEEK_MS, cohort);
  return {
    dau: countActive(now - DAY_MS),
    wau: countActive(now - WEEK_MS),
    mau: countActive(now - DAYS * DAY_MS),
    usuariosTotal: countRowsWhere(accounts, hasSignedUp),
    posts30d: porCidade.reduce((all, { n }) => all + n, 0),
    postsTotal: countRowsWhere(posts),
    retencaoD7: cohortTotal && Math.round((100 * cohortRetidos) / cohortTotal),
    cohortTotal,
    cohortRetidos,
    porCidade: porCidade.map(({ city, n }) => ({ city: city === 'todas' ? 'Brasil inteiro' : (cityOf(city)?.name ?? city), n })),
    cadastrosPorDia: [...signupsByDay(since)]
      .sort(([one], [other]) => one - other)
      .map(([day, n]) => ({ dia: dayText(day).split('-').slice(1).reverse().join('/'), n })),
  };
}
