import { sql } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { expect, test } from '../support/fixtures';
import { importServer } from './in-process';

const RIDE = `status, vehicle, "from", "to", origin_lat, origin_lng, destination_lat, destination_lng, city, price_cents, distance_km, duration_s, pin`;
const ORDER = 'store_id, city, status, nome, endereco, lat, lng, lines, payment, items_cents, delivery_cents, vehicle, distance_km';

/**
 * For every table that holds stars: how somebody gives them at some time, and each place that shows what they come to, as the
 * average and, where it stands beside it, the number of people.
 */
const CASES: Record<string, { give: string; shown: [path: string, field: RegExp][]; countsAtOnce?: true }> = {
  seller_reviews: {
    give: `INSERT OR REPLACE INTO seller_reviews (author_sub, seller_sub, rating, created_at) VALUES ($by, 'loja', $stars, $at)`,
    shown: [
      ['market/loja/loja', /"rating":([\d.]+),"reviewCount":(\d+)/],
      ['profissionais', /"rating":([\d.]+),"reviewsCount":(\d+)/],
    ],
    countsAtOnce: true, // the seller reads on the order who gave how many
  },
  rides: {
    give: `INSERT INTO rides (code, client_sub, driver_sub, rating, rated_at, created_at, ${RIDE})
      VALUES (hex(randomblob(9)), $by, 'motorista', $stars, $at, $at, 'concluida', 'carro', '', '', 1, 1, 1, 1, '', 900, 1, 1, '')`,
    shown: [['profile?sub=motorista', /"nota":([\d.]+)/]],
  },
  deliveries: {
    give: `INSERT INTO deliveries (code, client_sub, courier_sub, rating, rated_at, created_at, ${ORDER})
      VALUES (hex(randomblob(9)), $by, 'entregador', $stars, $at, $at, 1, '', 'confirmado', '', '', 1, 1, '[]', 'pix', 900, 1, 'moto', 1)`,
    shown: [['profile?sub=entregador', /"nota":([\d.]+)/]],
  },
};

/** The stars of a deal stand on its order; for the seller they count as the buyer's review. */
const SHOWN_ALONE = ['orders'];

const account = (id: string) =>
  `INSERT INTO accounts (id, name, username, city, state, created_at) VALUES ('${id}', '${id}', '${id}', 'recife-pe', 'pe', 1);`;
const registration = (papel: string) =>
  `INSERT INTO registrations (code, account_sub, papel, status, nome, contato, city, created_at)
    VALUES ('${papel}', '${papel}', '${papel}', 'ativo', '', '', 'recife-pe', 1);`;

test('for every table that holds stars, somebody has decided where they count', async () => {
  const { db } = await importServer();
  const tables = db.all<{ name: string }>(sql`
    select t.name from pragma_table_list t join pragma_table_info(t.name) c
    where t.type = 'table' and c.name in ('rating', 'stars', 'nota') order by t.name`);
  expect(tables.map(({ name }) => name)).toEqual([...Object.keys(CASES), ...SHOWN_ALONE].sort());
});

test('each person counts once, with their last stars, and nobody who is suspended or gone', async ({ town, changeTown }) => {
  const now = Date.now();
  const give = (by: string, stars: number, at: number) =>
    Object.values(CASES)
      .map(({ give }) => `${give.replace('$by', `'${by}'`).replace('$stars', `${stars}`).replaceAll('$at', `${at}`)};`)
      .join('');
  const expectStars = async (why: string, average: number, people: number, atOnce = average) => {
    for (const { shown, countsAtOnce } of Object.values(CASES))
      for (const [path, field] of shown) {
        const [, stars, number] = (await (await fetch(`${town.url}/api/${path}`)).text()).match(field) ?? [];
        expect.soft(Number(stars), `${path}, ${why}`).toBeCloseTo(countsAtOnce ? atOnce : average);
        if (number) expect.soft(Number(number), `${path}, ${why}`).toBe(people);
      }
  };

  await changeTown(`
    ${['loja', 'motorista', 'entregador', 'ana', 'amigo', 'falsa', 'foi'].map(account).join('')}
    ${['motorista', 'entregador'].map(registration).join('')}
    INSERT INTO professionals (sub, name, title, category, city, servicesTags) VALUES ('loja', '', '', 'obras', '', '[]');
    INSERT INTO partner_stores (id, slug, nome, categoria, city, lat, lng, created_at) VALUES (1, 'loja', '', '', '', 1, 1, 1);
    ${['ana', 'falsa', 'foi'].map((by) => give(by, 1, now - 9 * DAY_MS)).join('')}
    ${Array.from({ length: 28 }, (_, n) => give('amigo', n < 27 ? 4 : 5, now - 2 * DAY_MS + n)).join('')}`);
  await expectStars('a friend has come 28 times', 2, 4);
  await changeTown(`PRAGMA foreign_keys = ON; DELETE FROM accounts WHERE id = 'foi'; UPDATE accounts SET blocked = 1 WHERE id = 'falsa'`);
  await expectStars('one has left and one is suspended', 3, 2);
  await changeTown(`UPDATE accounts SET blocked = 0 WHERE id = 'falsa'; ${give('ana', 3, now)}`);
  await expectStars('one is let back in, and one has changed her mind today', 7 / 3, 3, 3);
});
