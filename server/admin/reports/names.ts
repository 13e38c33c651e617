import { and, eq, sql } from 'drizzle-orm';
import { looksOfficial, mayBear } from '../../accounts/names';
import { accounts, staffMembers } from '../../accounts/schema';
import { groupMembers, groups } from '../../conversations/schema';
import { db } from '../../core/db';
import { blockedTexts } from '../../core/filter/schema';
import { forEachLittleByLittle } from '../../core/little-by-little';
import { afterCommit } from '../../core/write';
import { professionals } from '../../local/schema';
import { creators } from '../../market/creators/schema';
import { stores } from '../../market/schema';
import { radioNeighborhoods, radioRooms } from '../../radio/schema';
import { registrations } from '../../trazi/registrations/schema';
import { partnerStores } from '../../trazi/stores/schema';

/** Whose a name is, and the name. */
const NAMES = [
  [accounts.id, accounts.name],
  [accounts.id, accounts.username],
  [stores.owner_sub, stores.nome],
  [partnerStores.owner_sub, partnerStores.nome],
  [professionals.sub, professionals.name],
  [creators.account_sub, creators.nome],
  [creators.account_sub, creators.handle],
  [registrations.account_sub, registrations.nome],
  [radioRooms.owner_sub, radioRooms.name],
  [radioNeighborhoods.creator_sub, radioNeighborhoods.name],
] as const;

/**
 * A job: shows the staff once who bears a name that only they may. Some had it before it was refused, and some when they still worked
 * here.
 */
export function listOfficialNames() {
  const owners = sql`select ${groupMembers.account_sub}, ${groups.name} from ${groups} join ${groupMembers}
    on ${groupMembers.group_id} = ${groups.id} and ${groupMembers.role} = 'dono'`;
  const all = sql.join(
    [...NAMES.map(([sub, name]) => sql`select ${sub} as sub, ${name} as name from ${name.table}`), owners],
    sql` union all `,
  );
  const inUse = db.all<{ sub: string; name: string }>(sql`select sub, name from (${all}) where sub not in (
    select ${accounts.id} from ${accounts} where ${accounts.official}
    union select ${staffMembers.account_sub} from ${staffMembers} where ${staffMembers.active}
  )`);
  afterCommit(() =>
    forEachLittleByLittle(inUse, ({ sub: author_sub, name }) => {
      const isHandle = /^[a-z\d_.]+$/.test(name); // people read "@motorista" as one
      if (isHandle ? !looksOfficial(name) : mayBear(name)) return;
      const body = `Nome em uso, que não foi barrado: ${name}`;
      const isListed = and(eq(blockedTexts.author_sub, author_sub), eq(blockedTexts.body, body));
      if (db.select().from(blockedTexts).where(isListed).get()) return;
      db.insert(blockedTexts).values({ author_sub, kind: 'post', term: 'Voralê', body, created_at: Date.now() }).run();
    }),
  );
}
