import { expect, test } from '../support/fixtures';
import { signUp } from './requests';

test.use({ demo: true });

test('whoever sends a hundred expensive requests at once waits for them alone', async ({ town }) => {
  const { cookie } = await signUp(town);
  let answered = 0;
  const ask = async () => {
    await (await fetch(`${town.url}/api/feed`, { headers: { cookie } })).text();
    answered++;
  };
  const all = Array.from({ length: 100 }, ask);
  await Promise.race(all); // by now all of them have arrived
  await (await fetch(`${town.url}/api/feed`)).text();
  expect(answered).toBeLessThan(30);
  await Promise.all(all);
});
