import { expect, test } from '../support/fixtures';
import { signUp } from './requests';

test.use({ demo: true, settings: { NEWCOMER_HOURS: '24', TRUST_PROXY: '1' } });

for (const accounts of [1, 50]) {
  test(`whoever sends a hundred expensive requests at once, from ${accounts} new accounts, waits for them alone`, async ({ town }) => {
    const people = await Promise.all(Array.from({ length: accounts }, () => signUp(town)));
    let answered = 0;
    const ask = async (_: unknown, index: number) => {
      const { cookie = '' } = people[index % accounts] ?? {};
      await (await fetch(`${town.url}/api/feed`, { headers: { cookie } })).text();
      answered++;
    };
    const all = Array.from({ length: 100 }, ask);
    await Promise.race(all); // by now all of them have arrived
    await (await fetch(`${town.url}/api/feed`, { headers: { 'x-forwarded-for': '192.0.2.1' } })).text(); // who has asked for nothing yet
    expect(answered).toBeLessThan(30);
    await Promise.all(all);
  });
}
