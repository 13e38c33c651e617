import { eq, gte, inArray, sql } from 'drizzle-orm';
import type { Resumo } from '../../../client/admin/overview/records';
import { brazilianDay, startOfBrazilianDay } from '../../../common/dates';
import { DAY_MS, MINUTE_MS } from '../../../common/time';
import { hasPermission } from '../../accounts/access';
import { cityOf } from '../../accounts/cities';
import { type Account, accounts, browsers, hasSignedUp, staffMembers, visitCounts, visitSessions } from '../../accounts/schema';
import { countRowsWhere, db } from '../../core/db';
import { isOnAir } from '../../feed/ads';
import { ads, comments, posts } from '../../feed/schema';
import { professionals } from '../../local/schema';
import { getPrices } from '../../payments/prices';
import { isIncome, payments } from '../../payments/schema';
import { newFaces, registrations } from '../../trazi/registrations/schema';
import { partnerStores } from '../../trazi/stores/schema';
import { countPendingReports } from '../reports/pending';
import { countToolUsers } from './tools';

const isProfessional = sql`exists (select 1 from ${professionals} as pro where pro.sub = ${accounts.id})`;

function countAccounts() {
  const weekAgo = Date.now() - 7 * DAY_MS;
  return db.get<
    Record<'usuarios' | 'usuariosDemo' | 'novos7' | 'bloqueados' | 'selos' | 'selosDemo' | 'profissionais' | 'comSeloPro', number>
  >(
    sql`select count(*) as usuarios, total(demo) as usuariosDemo, total(created_at >= ${weekAgo}) as novos7, total(blocked) as bloqueados,
      total(badge is 'azul') as selos, total(badge is 'azul' and demo) as selosDemo,
      total(is_pro and not demo) as profissionais, total(is_pro and badge is 'azul' and not demo) as comSeloPro
      from (select demo, created_at, blocked, badge, ${isProfessional} as is_pro from ${accounts} where ${hasSignedUp})`,
  );
}

/** Counted by triggers as people come, since the visits themselves are too many to read. */
const countVisits = (since: number) => ({
  acessos:
    db.get<{ n: number }>(sql`select total(n) as n from ${visitCounts} where kind = 'device' and day >= ${brazilianDay(since)}`)?.n ?? 0,
  visitantes: countRowsWhere(browsers, gte(browsers.last_at, since)),
  sessoes: countRowsWhere(visitSessions, gte(visitSessions.last_at, since)),
});

const revenue = (since = 0) =>
  db.get<{ cents: number }>(sql`select total(amount_cents) as cents from ${payments} where ${isIncome} and paid_at >= ${since}`)?.cents ??
  0;

/** What waits for the central in the tab "Trazi"; for a document that was asked for, somebody else does. */
const countRegistrations = () =>
  countRowsWhere(registrations, inArray(registrations.status, ['pendente', 'em_analise'])) +
  countRowsWhere(newFaces) +
  countRowsWhere(partnerStores, eq(partnerStores.renamed, true));

let toolUsers: { countedAt: number; list: Resumo['usoPorPerfil'] } | undefined;

/** As it was up to a minute ago: each tool's users are looked for among all accounts, and the panel asks with every tap. */
function readToolUsers() {
  if (!toolUsers || toolUsers.countedAt < Date.now() - MINUTE_MS)
    toolUsers = { countedAt: Date.now(), list: countToolUsers(isProfessional) };
  return toolUsers.list;
}

/** The figures above the panel. Money is for those who work with it. */
export function overviewFor(viewer: Account): Resumo {
  const today = countVisits(startOfBrazilianDay(Date.now()));
  const month = countVisits(startOfBrazilianDay(Date.now()) - 29 * DAY_MS);
  const { profissionais = 0, comSeloPro = 0, ...counts } = countAccounts() ?? {};
  const { usuarios = 0, usuariosDemo = 0, novos7 = 0, bloqueados = 0, selos = 0, selosDemo = 0 } = counts;
  const { feira_destaque_cents, feira_destaque_dias, feira_gratis_dias } = getPrices();
  const seesMoney = hasPermission(viewer, 'financeiro');
  const cities = db.all<{ city: string; n: number }>(
    sql`select city, count(*) as n from ${accounts} where ${hasSignedUp} group by city order by n desc, city`,
  );
  return {
    acessosHoje: today.acessos,
    visitantesHoje: today.visitantes,
    sessoesHoje: today.sessoes,
    acessosMes: month.acessos,
    visitantesMes: month.visitantes,
    baseVisitantes: countRowsWhere(browsers),
    usuarios,
    usuariosDemo,
    novos7,
    posts: countRowsWhere(posts),
    postsDemo: countRowsWhere(posts, sql`${posts.author_sub} in (select id from ${accounts} where demo)`),
    comentarios: countRowsWhere(comments),
    denuncias: countPendingReports(),
    cadastros: countRegistrations(),
    bloqueados,
    selos,
    selosDemo,
    adsAtivos: countRowsWhere(ads, isOnAir(ads)),
    receitaOculta: !seesMoney,
    ...(seesMoney && { receitaCents: revenue(), receita30Cents: revenue(Date.now() - 30 * DAY_MS) }),
    porCidade: cities.map(({ city, n }) => ({ city: cityOf(city)?.name ?? city, n })),
    precos: { anuncioPago: feira_destaque_cents, diasAnuncioPago: feira_destaque_dias, diasAnuncioGratis: feira_gratis_dias },
    // Like the figures above them, without the accounts of the demo town.
    perfis: {
      comuns: usuarios - usuariosDemo - profissionais - (selos - selosDemo - comSeloPro),
      profissionais,
      profissionaisComSelo: comSeloPro,
      comSelo: selos - selosDemo,
      equipe: countRowsWhere(
        staffMembers,
        sql`${staffMembers.active} and ${staffMembers.account_sub} not in (select id from ${accounts} where demo)`,
      ),
    },
    usoPorPerfil: readToolUsers(),
  };
}
