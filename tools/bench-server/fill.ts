import { existsSync, writeFileSync } from 'node:fs';
import { createAccount } from '../../server/accounts/accounts';
import { cities } from '../../server/accounts/cities';
import { devices, sessions } from '../../server/accounts/schema';
import { digest } from '../../server/accounts/sessions';
import { connection } from '../../server/core/db';
import { settings } from '../../server/core/settings';
import { transaction } from '../../server/core/write';
import { features } from '../../server/features';
import { type Call, type Fill, insertRows, type Town } from './town';

/** Fills DATA_DIR and leaves a plan.json there. A process of its own, because a database has one owner at a time. */
export interface Plan {
  calls: Call[];
  /** Everybody's session cookie; the first is that of `me`. */
  cookies: string[];
}

const FIRST_NAMES = ['Ana', 'Beto', 'Célia', 'Davi', 'Elisa', 'Fábio', 'Gabi', 'Heitor', 'Iara', 'João', 'Kátia', 'Lucas', 'Marta'];
const LAST_NAMES = ['Silva', 'Souza', 'Lima', 'Alves', 'Rocha', 'Pires', 'Moura', 'Prado', 'Maia', 'Lins', 'Neves'];

const scale = Number(process.argv[2]);
let seed = 1;
function random() {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed / 2_147_483_647;
}
const pick = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)] as T;

const slugs = cities.map(({ slug }) => slug);
const emptyCity = slugs.pop() as string;
const people = transaction(() =>
  Array.from({ length: 50 * scale }, (_, index) => {
    // Half of them live in the first city, as in a network that started there.
    const city = (index % 2 ? pick(slugs) : slugs[0]) as string;
    const name = `${pick(FIRST_NAMES)} ${pick(LAST_NAMES)}`;
    return createAccount({ name, username: `pessoa${index}`, email: `pessoa${index}@exemplo.com.br`, city, state: city.slice(-2) });
  }),
);
const secrets = people.map(() => crypto.randomUUID());
transaction(() => {
  insertRows(devices, people.length, (index) => ({ id: index + 1, secret_digest: digest(secrets[index] ?? '') }));
  insertRows(sessions, people.length, (index) => ({ device_id: index + 1, account_sub: people[index]?.id ?? '', current: true }));
});

const town: Town = { scale, people, me: people[0] as Town['me'], emptyCity, random, pick };
const plan: Plan = { calls: [], cookies: secrets.map((secret) => `vorale_sessao=${secret}`) };
for (const name of Object.keys(features)) {
  if (!existsSync(`tools/bench-server/features/${name}.ts`)) continue;
  const { fill }: { fill: Fill } = await import(`./features/${name}.ts`);
  plan.calls.push(...transaction(() => fill(town)));
}
connection.exec('PRAGMA wal_checkpoint(TRUNCATE)');
writeFileSync(`${settings.dataDir}/plan.json`, JSON.stringify(plan));
