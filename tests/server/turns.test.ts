import { expect, test } from '../support/fixtures';
import { signUp } from './requests';

test.use({ demo: true, settings: { NEWCOMER_HOURS: '24', TRUST_PROXY: '1' } });

/** How many of a hundred requests sent at once are answered before the one that comes after them. */
async function countAnsweredBefore(last: () => Promise<Response>, request: (index: number) => Promise<Response>) {
  let answered = 0;
  const all = Array.from({ length: 100 }, async (_, index) => {
    await (await request(index)).text();
    answered++;
  });
  await Promise.race(all); // by now all of them have arrived
  await (await last()).text();
  const before = answered;
  await Promise.all(all);
  return before;
}

const from = (address: string) => ({ headers: { 'x-forwarded-for': address } });

for (const accounts of [1, 50]) {
  test(`whoever sends a hundred expensive requests at once, from ${accounts} new accounts, waits for them alone`, async ({ town }) => {
    const people = await Promise.all(Array.from({ length: accounts }, () => signUp(town)));
    const feed = `${town.url}/api/feed`;
    const ask = (index: number) => fetch(feed, { headers: { cookie: people[index % accounts]?.cookie ?? '' } });
    expect(await countAnsweredBefore(() => fetch(feed, from('192.0.2.1')), ask)).toBeLessThan(30);
  });
}

test('a crowd that asks for one thing keeps nobody from another, however much they have asked for', async ({ town }) => {
  const reader = from('192.0.2.1');
  for (let i = 0; i < 10; i++) await (await fetch(`${town.url}/api/feed?city=todas`, reader)).text();
  const ask = (index: number) => fetch(`${town.url}/api/feed`, from(`198.51.100.${index}`));
  expect(await countAnsweredBefore(() => fetch(`${town.url}/api/stories`, reader), ask)).toBeLessThan(30);
});

test('a school that opens the town at once, without accounts and behind one address, is refused nothing', async ({ town }) => {
  const ask = async () => {
    const reply = await fetch(`${town.url}/api/cities`, from('192.0.2.7'));
    await reply.text();
    return reply.status;
  };
  expect(new Set(await Promise.all(Array.from({ length: 900 }, ask)))).toEqual(new Set([200]));
});
