import { sql } from 'drizzle-orm';
import { expect, test } from '../support/fixtures';
import { importServer } from './in-process';

/** Rows of the first account that they name. The second would learn from them what the first keeps to itself. */
const OWNED_BY_THE_FIRST = [
  'blocks',
  'conversation_participants',
  'dating_arrows',
  'dating_likes',
  'debates',
  'deleted_posts',
  'deliveries',
  'drivers',
  'group_applicants',
  'mutes',
  'notices',
  'rides',
  'staff_members',
  'studio_rooms',
];

test('whatever names an account has a foreign key, and every foreign key an index', async () => {
  const { db } = await importServer();
  const columns = db.all<{ name: string; parent: string | null; indexed: number }>(sql`
    select t.name || '.' || c.name as name, f."table" as parent,
      c.pk = 1 or exists (
        select 1 from pragma_index_list(t.name) l, pragma_index_info(l.name) i where i.seqno = 0 and i.name = c.name
      ) as "indexed"
    from pragma_table_list t
    join pragma_table_info(t.name) c
    left join pragma_foreign_key_list(t.name) f on f."from" = c.name and f.seq = 0
    where t.type = 'table'`);
  expect(columns.filter(({ parent }) => parent === 'accounts').length).toBeGreaterThan(0);
  // Otherwise it would be neither exported nor deleted with the account.
  expect(columns.filter(({ name, parent }) => /[._]sub$/.test(name) && parent !== 'accounts')).toEqual([]);
  // Otherwise deleting the row that it references reads the whole table.
  expect(columns.filter(({ parent, indexed }) => parent && !indexed)).toEqual([]);
});

test('for every table that names two accounts, somebody has decided whose export holds its rows', async () => {
  const { db } = await importServer();
  const { SHARED_TABLES } = await import('../../server/accounts/export');
  const tables = db.all<{ name: string }>(sql`
    select t.name from pragma_table_list t join pragma_foreign_key_list(t.name) f on f."table" = 'accounts'
    where t.type = 'table' group by t.name having count(*) > 1 order by t.name`);
  expect(tables.map(({ name }) => name)).toEqual([...SHARED_TABLES, ...OWNED_BY_THE_FIRST].sort());
});
