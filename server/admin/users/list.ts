import { and, desc, eq, inArray, or, type SQL, sql } from 'drizzle-orm';
import type { ContaStaff, ListaContas } from '../../../client/admin/users/records';
import { PRO_CAT_LABEL } from '../../../common/professionals';
import { phoneDigits } from '../../accounts/accounts';
import { hasPaidBadge } from '../../accounts/badges';
import { cityMeant, cityOf } from '../../accounts/cities';
import { findByHandle } from '../../accounts/handles';
import { type Account, accountSearch, accounts, acquisitions, hasSignedUp, staffMembers, visits } from '../../accounts/schema';
import { roles } from '../../accounts/staff';
import { groupMessages, groupReports } from '../../conversations/schema';
import { db } from '../../core/db';
import { contains } from '../../core/search';
import { deletedPosts, isRemovedByStaff, postReports, posts } from '../../feed/schema';
import { debateReports, debates } from '../../flash/debates/schema';
import { professionals } from '../../local/schema';
import { deliveries } from '../../trazi/orders/schema';
import { rides } from '../../trazi/rides/schema';
import { partnerStores } from '../../trazi/stores/schema';
import { anyOf, countUses, hasUsed } from './tools';

/** What the list shows at most: further people are found by the search and the filters. */
const MAX_USERS = 200;

/** Whether others find more than a name: a face, and a word about the person. */
export const isComplete = ({ picture, bio }: Account) => !!picture && !!bio;

/** In a word, what brought somebody. */
export const channelOf = ({ invited_by, source }: typeof acquisitions.$inferSelect) => source || (invited_by ? 'convite' : 'direto');

const isProfessional = sql`${professionals.id} is not null`;
const hasBadge = sql`${accounts.badge} is 'azul'`;
const isStaff = sql`${staffMembers.role} is not null`;
// Written like the condition of the index `accounts_hidden`, which then lists the few that there are.
const isHidden = sql`${accounts.id} in (select a.id from ${accounts} as a where a.blocked or a.archived_at is not null)`;

const types: Record<string, SQL> = {
  comum: sql`not (${isProfessional} or ${hasBadge} or ${isStaff})`,
  profissional: isProfessional,
  selo: hasBadge,
  equipe: isStaff,
};

const states: Record<string, SQL> = {
  ativos: sql`not ${isHidden}`,
  bloqueados: sql`${isHidden} and ${accounts.blocked}`,
  arquivados: sql`${isHidden} and ${accounts.archived_at} is not null`,
  incompletos: sql`not ${isHidden} and (${accounts.picture} is null or ${accounts.bio} = '')`,
};

const orders: Record<string, SQL> = {
  recentes: desc(accounts.created_at),
  atividade: desc(accounts.last_seen_at),
  publicacoes: sql`(select count(*) from ${posts} as p where p.author_sub = ${accounts.id}) desc`,
};

const chosen = <T>(choices: Record<string, T>, name = '') => (Object.hasOwn(choices, name) ? choices[name] : undefined);

/** Whose order or ride has this code: whoever asks for help has nothing else at hand. */
function peopleOf(code: string) {
  const order = db
    .select({ client: deliveries.client_sub, courier: deliveries.courier_sub, store: partnerStores.owner_sub })
    .from(deliveries)
    .innerJoin(partnerStores, eq(partnerStores.id, deliveries.store_id))
    .where(eq(deliveries.code, code))
    .get();
  const ride = db.select({ client: rides.client_sub, driver: rides.driver_sub }).from(rides).where(eq(rides.code, code)).get();
  return [...Object.values(order ?? {}), ...Object.values(ride ?? {})].filter((sub) => sub !== null);
}

/**
 * By name, handle, e-mail, phone, city, id or the code of an order or a ride. A whole handle with its "@" means one account, which may
 * not get lost among the others.
 */
function matches(typed: string) {
  const meant = typed.startsWith('@') ? findByHandle(typed) : undefined;
  if (meant) return eq(accounts.id, meant.id);
  const digits = phoneDigits(typed) || typed.replace(/\D/g, '');
  const city = cityMeant(typed);
  return or(
    sql`${accounts}.rowid in (select rowid from ${accountSearch.table} where ${accountSearch.matches(typed)})`,
    contains(accounts.email, typed.replace(/^@/, '')),
    digits.length > 3 && /^[\d\s()+.-]+$/.test(typed) ? contains(accounts.phone_key, digits) : undefined,
    city && eq(accounts.city, city.slug),
    eq(accounts.id, typed),
    inArray(accounts.id, peopleOf(typed.replace(/^#/, '').toUpperCase())),
  );
}

interface Filters {
  q?: string;
  tipo?: string;
  situacao?: string;
  uso?: string;
  ordem?: string;
}

export function listUsers({ q = '', tipo, situacao = 'ativos', uso = '', ordem }: Filters): ListaContas {
  const found = db
    .select({ account: accounts, pro: professionals, role: staffMembers.role, origin: acquisitions })
    .from(accounts)
    .leftJoin(professionals, eq(professionals.sub, accounts.id))
    .leftJoin(staffMembers, and(eq(staffMembers.account_sub, accounts.id), eq(staffMembers.active, true)))
    .leftJoin(acquisitions, eq(acquisitions.account_sub, accounts.id))
    .where(
      and(
        hasSignedUp,
        q.trim() ? matches(q.trim().slice(0, 100)) : undefined,
        chosen(types, tipo),
        // Whoever looks for somebody by name finds them suspended, too: the list opens with the active ones, and each says what it is.
        q.trim() && situacao === 'ativos' ? undefined : chosen(states, situacao),
        hasUsed(uso === 'boost' ? 'boosts' : uso),
      ),
    )
    .orderBy(chosen(orders, ordem) ?? desc(accounts.created_at), desc(accounts.id))
    .limit(MAX_USERS + 1)
    .all();
  const rows = found.slice(0, MAX_USERS);
  const subs = rows.map(({ account }) => account.id);
  const uses = countUses(subs);
  const [visited, reported] = [lastVisits(subs), countReports(subs)];
  const users = rows.map(
    ({ account, pro, role, origin }): ContaStaff => ({
      sub: account.id,
      name: account.name,
      username: account.username,
      picture: account.picture,
      demo: account.demo,
      email: account.email,
      phone: account.phone,
      city: cityOf(account.city)?.name ?? account.city,
      tipo: pro ? 'profissional' : 'comum',
      profissional: !!pro,
      pro_desde: pro?.created_at ?? null,
      pro_area: pro && PRO_CAT_LABEL[pro.category],
      pro_cidade: pro?.cityName ?? null,
      selo_ativo: hasPaidBadge(account),
      nivel_equipe: role && roles[role].nivel,
      completo: isComplete(account),
      uso: uses.get(account.id) ?? {},
      created_at: account.created_at,
      signup_source: origin && channelOf(origin),
      signup_device: origin?.device ?? null,
      last_seen: account.last_seen_at,
      last_device: visited.get(account.id)?.device ?? null,
      acessos: visited.get(account.id)?.n ?? 0,
      posts: uses.get(account.id)?.praca?.n ?? 0,
      denuncias: reported.get(account.id) ?? 0,
      arquivado: !!account.archived_at,
      bloqueado: account.blocked,
    }),
  );
  return { users, temMais: found.length > MAX_USERS };
}

/** How often each of them was here, and with what last. */
function lastVisits(subs: string[]) {
  const rows = db.all<{ sub: string; n: number; device: string }>(
    sql`select seen.sub, seen.n, v.device from
      (select account_sub as sub, count(*) as n, max(id) as latest from ${visits} where account_sub in ${anyOf(subs)} group by account_sub) as seen
      join ${visits} as v on v.id = seen.latest`,
  );
  return new Map(rows.map((row) => [row.sub, row]));
}

/**
 * Reports against what each of them wrote, decided or not. What the staff removed counts once, because its reports went with it. The
 * reports are few, so they come first: hence the cross joins. Deleted posts are many, and looked up by their author.
 */
function countReports(subs: string[]) {
  const rows = db.all<{ sub: string; n: number }>(
    sql`select sub, count(*) as n from (
      select p.author_sub as sub from ${postReports} as r cross join ${posts} as p on p.id = r.post_id
      union all select author_sub from ${deletedPosts} where author_sub in ${anyOf(subs)} and ${isRemovedByStaff}
      union all select m.author_sub from ${groupReports} as r cross join ${groupMessages} as m on m.id = r.message_id
      union all select d.creator_sub from ${debateReports} as r cross join ${debates} as d on d.id = r.debate_id
    ) where sub in ${anyOf(subs)} group by sub`,
  );
  return new Map(rows.map(({ sub, n }) => [sub, n]));
}
