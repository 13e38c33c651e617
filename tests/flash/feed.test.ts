import { expect, test } from '../support/fixtures';
import { COLOURS, expectOnScreen, players, publishClip, repeatClip } from './clips';

const colours = Object.keys(COLOURS) as (keyof typeof COLOURS)[];

test('from clip to clip one plays, with the sound that was chosen, and no more than three are loaded @long', async ({
  account,
  someone,
}) => {
  const ana = await account('Ana');
  const ids: number[] = [];
  for (const colour of colours) ids.unshift(await publishClip(ana, colour));
  const { page } = await someone('Beto', { viewport: { width: 390, height: 844 } });
  await page.goto('/');
  await page.getByRole('link', { name: 'Rivir', exact: true }).last().click();

  for (const [i, colour] of colours.toReversed().entries()) {
    if (i === 1) await page.getByRole('button', { name: 'Ativar som' }).first().click();
    if (i) await page.keyboard.press('ArrowDown');
    await expectOnScreen(page, COLOURS[colour]);
    const { loaded, playing, sounding } = await players(page);
    expect(loaded).toBeLessThanOrEqual(3);
    expect({ playing, sounding }).toEqual({ playing: [ids[i]], sounding: i ? [ids[i]] : [] });
  }

  // A button that has the focus keeps its space bar; the arrow keys move on all the same.
  const sound = page.locator(`[data-id="${ids[4]}"] [data-reel="sound"]`);
  await sound.press(' ');
  await expect(sound).toHaveText('Sem som');
  expect((await players(page)).playing).toEqual([ids[4]]);
  await sound.press('ArrowUp');
  await expectOnScreen(page, COLOURS[colours[1] as 'lime']);

  // Another view stops them; coming back finds the same clip.
  await page.locator(`[data-id="${ids[3]}"]`).getByRole('link', { name: 'Ver post original' }).click();
  await expect(page.locator('#view-post')).toBeVisible();
  expect(await page.locator('#view-flash video[src]').count()).toBe(0);
  await page.goBack();
  await expectOnScreen(page, COLOURS[colours[1] as 'lime']);
  await page.getByRole('button', { name: 'Voltar' }).click();
  await expect(page.locator('#view-plaza')).toBeVisible();
});

test('each opening loads its own feed, and what fails can be tried again', async ({ account, someone }) => {
  await publishClip(await account('Ana'), 'red');
  const { page } = await someone('Beto');
  let requests = 0;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(/\/api\/(flash|reels)\?/, async (route) => {
    if (++requests === 1) await released; // the first feed is still loading when the second one opens
    if (requests === 3) return route.abort();
    await route.continue().catch(() => {}); // nobody waits for the first one any more
  });
  await page.goto('/flash');
  await expect(page.getByText('Carregando vídeos do Rivir…')).toBeVisible();
  await page.getByRole('button', { name: 'Mais opções' }).click();
  await page.getByRole('link', { name: 'Zidar' }).click();
  await expect(page.locator('#duelo-feed .reel')).toBeVisible();
  release();

  await page.getByRole('link', { name: 'Rivir', exact: true }).first().click();
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.locator('#flash-feed .reel')).toBeVisible();
});

test('after many clips the page holds no more than after a few, and a page that failed is asked for again', async ({
  account,
  someone,
}) => {
  await publishClip(await account('Ana'), 'red');
  const { page, context } = await someone('Beto');
  const { flashes } = await (await context.request.get('/api/flash')).json();
  let fails = false;
  await page.route('**/api/flash?*', (route) => {
    if (fails) return route.abort();
    const from = Number(new URL(route.request().url()).searchParams.get('page'));
    const clips = Array.from({ length: 10 }, (_, i) => ({ ...flashes[0], id: 1000 + from * 10 + i, author_name: `Ana ${from * 10 + i}` }));
    return route.fulfill({ json: { flashes: clips, nextCursor: String(from + 1) } });
  });
  await page.route('**/api/posts/*/view', (route) => route.fulfill({ json: { views: 1 } }));
  await page.goto('/flash?v=1000');
  const weight = () => page.locator('#flash-feed > * *').count();
  const watch = async (until: number) => {
    for (let i = Number(await currentClip()); i < until; i++) {
      await page.keyboard.press('ArrowDown');
      await expect.poll(currentClip).toBe(String(i + 1));
    }
  };
  const currentClip = () =>
    page.evaluate(() => {
      const feed = document.querySelector('#flash-feed');
      const slide = feed?.children[Math.round(feed.scrollTop / feed.clientHeight)];
      return slide?.querySelector('.author')?.textContent?.match(/Ana (\d+)/)?.[1];
    });
  await expect.poll(currentClip).toBe('0');
  await watch(15);
  const before = await weight();
  await watch(45);
  await expect.poll(weight).toBeLessThanOrEqual(before);
  expect((await players(page)).loaded).toBe(3);

  // Whoever comes back finds the same clip, and those that follow.
  await page.locator('[data-id="1045"]').getByRole('link', { name: 'Ver post original' }).click();
  await expect(page.locator('#view-post')).toBeVisible();
  await page.goBack();
  await expect.poll(currentClip).toBe('45');

  fails = true;
  await watch(49);
  await page.keyboard.press('ArrowDown');
  fails = false;
  await page.getByRole('button', { name: 'Mais vídeos' }).click();
  await expect.poll(currentClip).toBe('50');
});

test('a guest sees four clips and the invitation', async ({ account, guest }) => {
  const ana = await account('Ana');
  await publishClip(ana, 'red');
  await repeatClip(ana, 4);
  const { page } = await guest();
  await page.goto('/reels?v=1');
  await expect(page).toHaveURL(/\/flash\?v=1$/);
  await expect(page.locator('.reel')).toHaveCount(4);
  await expect(page.locator('.reel').first()).toHaveAttribute('data-id', '1'); // the clip of the address comes first
  for (let i = 0; i < 4; i++) await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('heading', { name: 'Gostou dos Flashes da Voralê?' })).toBeInViewport();
});
