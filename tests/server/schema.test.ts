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

/** Of the tables in which somebody may be waiting for somebody else, those that hold no deal: there is nothing to pay, to prove or to rate. */
const NO_DEALS = ['applications', 'calls', 'group_applicants', 'meetup_answers'];

/** Tables that stand between two people: a row names both, or one and what belongs to the other. When one of them is suspended or leaves … */
const OTHER_SIDE = {
  /** … the other one may be waiting: `onLeaving` ends it or hands it on, and tells them. */
  settled: [
    'applications',
    'calls',
    'conversations',
    'deliveries',
    'group_applicants',
    'hires',
    'meetup_answers',
    'orders',
    'proposals',
    'rides',
    'tickets',
  ],
  /** … nobody waits: it is hidden meanwhile, goes with the account, or ends by itself within a minute. */
  hidden: [
    'accepted_invites',
    'blocks',
    'comment_likes',
    'comments',
    'conversation_participants',
    'courier_calls',
    'dating_arrows',
    'dating_likes',
    'debate_messages',
    'debate_participants',
    'debate_reports',
    'debate_votes',
    'debates',
    'deleted_posts',
    'drivers',
    'event_checkins',
    'favourite_listings',
    'follows',
    'group_reports',
    'messages',
    'mutes',
    'notices',
    'pinned_posts',
    'post_likes',
    'post_reports',
    'post_views',
    'posts',
    'profile_visits',
    'radio_room_members',
    'ride_offers',
    'saved_posts',
    'seller_reviews',
    'staff_members',
    'store_channels',
    'story_views',
    'studio_cameras',
    'studio_rooms',
    'voice_stays',
  ],
};

test('for every table that stands between two people, somebody has decided what becomes of the other one', async () => {
  const { db } = await importServer();
  const tables = db.all<{ name: string }>(sql`
    with refs as (
      select t.name, f."table" as parent from pragma_table_list t join pragma_foreign_key_list(t.name) f where t.type = 'table'
    )
    select name from refs where name <> 'media' and parent <> 'media' and parent <> name
    group by name
    having sum(parent = 'accounts') + max(parent in (select name from refs where parent = 'accounts' and name <> 'media')) > 1
      and sum(parent = 'accounts') > 0
    order by name`);
  expect(tables.map(({ name }) => name)).toEqual(Object.values(OTHER_SIDE).flat().sort());

  // What a deal leaves to each side, no block and no suspension takes.
  const { dealTables } = await import('../../server/accounts/deals');
  expect([...dealTables(), ...NO_DEALS].sort()).toEqual(OTHER_SIDE.settled);
});
