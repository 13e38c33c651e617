import { sql } from 'drizzle-orm';
import { startOfBrazilianDay } from '../../../common/dates';
import { DAY_MS, HOUR_MS } from '../../../common/time';
import { accounts, type visits } from '../../accounts/schema';
import { db } from '../../core/db';
import { addPeople, type Person, town } from '../../demo/people';
import { chance, oneOf } from '../../demo/scenes/brushes';

const DAYS = 30;
const GUESTS = 140;

type Visit = typeof visits.$inferInsert;

/** What people come with; the first are the most common. */
const DEVICES: Pick<Visit, 'device' | 'browser' | 'system'>[] = [
  { device: 'mobile', browser: 'Chrome', system: 'Android' },
  { device: 'mobile', browser: 'Chrome', system: 'Android' },
  { device: 'mobile', browser: 'Safari', system: 'iOS' },
  { device: 'mobile', browser: 'Samsung Internet', system: 'Android' },
  { device: 'desktop', browser: 'Chrome', system: 'Windows' },
  { device: 'desktop', browser: 'Firefox', system: 'Linux' },
  { device: 'tablet', browser: 'Safari', system: 'iOS' },
];
const CHANNELS = [
  { source: '', referrer: '' },
  { source: '', referrer: '' },
  { source: 'instagram', referrer: 'https://l.instagram.com/' },
  { source: 'google', referrer: 'https://www.google.com/' },
  { source: 'whatsapp', referrer: '', utm_source: 'whatsapp', utm_medium: 'convite', utm_campaign: 'vizinhos' },
];
const PATHS = ['/', '/', '/', '/feira', '/papo', '/flash', '/eventos', '/radio', '/profissionais', '/corrida', '/ingresso'];

/** Their faces are put together from those of two neighbours. */
const newcomer = (name: string, city: string, joined: number, gender: 'feminino' | 'masculino', one: Person, other: Person): Person => ({
  ...{ name, city, joined, gender },
  born: `${1970 + Math.round(32 * chance(joined))}-05-12`,
  face: { ...one.face, wears: other.face.wears, backdrop: other.face.backdrop },
});

/** Who has joined in the last month. */
const newcomers: Record<string, Person> = {
  livia: newcomer('Lívia Barreto', 'recife-pe', 0.1, 'feminino', town.bia, town.rosa),
  cicero: newcomer('Cícero Dantas', 'recife-pe', 2, 'masculino', town.leandro, town.lucas),
  mirela: newcomer('Mirela Falcão', 'olinda-pe', 5, 'feminino', town.luana, town.thais),
  adriano: newcomer('Adriano Paes', 'recife-pe', 8, 'masculino', town.rafael, town.emerson),
  josefa: newcomer('Josefa Alencar', 'caruaru-pe', 11, 'feminino', town.silvia, town.ceica),
  valter: newcomer('Valter Siqueira', 'salvador-ba', 17, 'masculino', town.jorge, town.igor),
  paloma: newcomer('Paloma Reis', 'recife-pe', 23, 'feminino', town.helena, town.bruna),
};

/** One browser: what it is, and where it first came from. */
const browserOf = (i: number) => ({
  vid: `demo-${i}`,
  ...oneOf(DEVICES, chance(i, 71) * DEVICES.length),
  ...oneOf(CHANNELS, chance(i, 72) * CHANNELS.length),
});

/** A month of visits, with more on weekends, and how the neighbours had found the town. */
export async function fillDemo() {
  await addPeople(newcomers);
  const subs = db.select({ id: accounts.id, created_at: accounts.created_at }).from(accounts).all();
  const now = Date.now();
  const firstDay = startOfBrazilianDay(now) - (DAYS - 1) * DAY_MS;
  const rows: object[] = [];
  for (let day = 0; day < DAYS; day++) {
    const midnight = firstDay + day * DAY_MS;
    const isWeekend = [0, 6].includes(new Date(midnight).getUTCDay());
    const share = (isWeekend ? 0.4 : 0.26) + day / 200;
    for (let i = 0; i < subs.length + GUESTS; i++) {
      const account = subs[i];
      if (chance(i, day) > (account ? share : share / 4) || (account && account.created_at > midnight)) continue;
      const came = midnight + 24 * Math.sqrt(chance(i, day + 40)) * HOUR_MS; // few at night, and most in the evening
      for (let page = 0; page < 1 + 5 * chance(i, day + 80); page++) {
        const created_at = Math.round(came + page * 70_000);
        if (created_at >= now) break;
        const path = page ? oneOf(PATHS, chance(i + page, day + 120) * PATHS.length) : '/';
        rows.push({ ...browserOf(i), account_sub: account?.id, sid: `demo-${i}-${day}`, created_at, path });
      }
    }
  }
  const columns = ['account_sub', 'sid', 'vid', 'created_at', 'path', 'referrer', 'source', 'utm_source', 'utm_medium', 'utm_campaign'];
  insertAll('visits', [...columns, 'device', 'browser', 'system'], rows);

  const origins = subs.map(({ id, created_at }, i) => ({ ...browserOf(i), account_sub: id, created_at, path: '/', invited_by: '' }));
  const arrival = columns.filter((name) => name !== 'sid');
  insertAll('acquisitions', [...arrival, 'invited_by', 'device', 'browser', 'system'], origins);
}

/** Thousands of rows in one statement: a town starts in a moment. */
function insertAll(table: 'visits' | 'acquisitions', columns: string[], rows: object[]) {
  const values = columns.map((name) => `value ->> '${name}'`);
  db.run(
    sql`insert into ${sql.raw(table)} (${sql.raw(columns.join())}) select ${sql.raw(values.join())} from json_each(${JSON.stringify(rows)}) order by value ->> 'created_at'`,
  );
}
