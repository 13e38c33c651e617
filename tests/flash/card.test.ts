import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';
import { COLOURS, expectOnScreen, players, publishClip } from './clips';

const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

/** Moves a finger from the middle of the screen, and lifts it. */
async function swipe(page: Page, right: number, down: number, { holdMs = 0, fromY = 360 } = {}) {
  const cdp = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part = 0) =>
    cdp.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchEnd' ? [] : [{ x: 195 + right * part, y: fromY + down * part }],
    });
  await touch('touchStart');
  if (holdMs) await page.waitForTimeout(holdMs);
  for (const part of [0.25, 0.5, 0.75, 1]) if (right || down) await touch('touchMove', part);
  await touch('touchEnd');
}

test('a finger moves through the clips, likes, pauses, and opens the actions and the clips of the author', async ({ account, someone }) => {
  const ana = await account('Ana');
  const beto = await someone('Beto', phone);
  const [older, newer] = [await publishClip(ana, 'red'), await publishClip(ana, 'blue')];
  const { page } = beto;
  await page.goto('/');
  await page.goto('/flash');
  await expectOnScreen(page, COLOURS.blue);

  await swipe(page, 0, -90);
  await expectOnScreen(page, COLOURS.red);
  await swipe(page, 0, 90);
  await expectOnScreen(page, COLOURS.blue);

  const slide = page.locator(`[data-id="${newer}"]`);
  const like = slide.getByRole('button', { name: /^Curtir/ });
  await slide.locator('.tap').dblclick({ position: { x: 200, y: 300 } });
  await expect(like).toHaveAttribute('aria-pressed', 'true');
  await expect(like).toHaveText('1');
  expect((await players(page)).playing).toEqual([newer]);
  await slide.locator('.tap').click({ position: { x: 200, y: 300 } });
  await expect.poll(() => players(page)).toMatchObject({ playing: [] });

  // Where the finger is lifted, the sheet that it has opened shows a choice.
  const sheet = page.getByRole('dialog', { name: 'blue' });
  await swipe(page, 0, 0, { holdMs: 900, fromY: 560 });
  await sheet.getByRole('button', { name: 'Fechar' }).click();

  // The timers of a busy page come late: what the hold has opened must not take its end for a tap beside it.
  await page.evaluate(() => {
    const work = (until: number) => {
      while (performance.now() < until);
    };
    addEventListener('pointerdown', ({ timeStamp }) => setTimeout(() => work(timeStamp + 650), 300), { once: true });
  });
  await swipe(page, 0, 0, { holdMs: 700 });
  await sheet.getByRole('button', { name: 'Seguir' }).click();
  await expect(slide.getByRole('button', { name: 'Seguindo' })).toBeVisible();

  await swipe(page, -100, 0);
  const panel = page.getByRole('complementary', { name: 'Clipes deste perfil' });
  await expect(panel.getByRole('button', { name: 'Clipe tocando' })).toHaveAttribute('data-clip', String(newer));
  await panel.locator(`[data-clip="${older}"]`).click();
  await expectOnScreen(page, COLOURS.red);
  await swipe(page, 100, 0);
  await expect(panel).toBeHidden();
  await swipe(page, 100, 0);
  await expect(page.locator('#view-plaza')).toBeVisible();
});

test('the author decides who downloads a clip, and a sensitive one is covered until somebody wants to see it', async ({
  account,
  someone,
  changeTown,
}) => {
  const ana = await account('Ana');
  const open = await publishClip(ana, 'red', { sensitive: 'sangue' });
  const { page, context } = await someone('Beto');
  await page.goto(`/flash?v=${open}`);
  await expect(page.getByText('Sangue/ferimentos')).toBeVisible();
  expect((await players(page)).playing).toEqual([]);
  await page.getByRole('button', { name: 'Ver vídeo mesmo assim' }).click();
  await expectOnScreen(page, COLOURS.red);

  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Baixar este Rivir' }).click();
  expect((await download).suggestedFilename()).toBe(`vorale-flash-${open}.mp4`);

  await changeTown(`update accounts set allowMediaDownload = 0 where id = '${ana.user.sub}'`);
  await page.getByRole('button', { name: 'Baixar este Rivir' }).click(); // the page does not know yet
  await expect(page.getByText('O autor não permite baixar este Rivir.')).toBeVisible();
  await page.reload();
  await expect(page.getByRole('button', { name: 'O autor não permite baixar este Rivir' })).toBeDisabled();
  expect((await context.request.get(`/api/flash/${open}/download`)).status()).toBe(403);
  expect((await ana.context.request.get(`/api/flash/${open}/download`)).status()).toBe(200);
});

test.describe('in the demo town', () => {
  test.use({ demo: true });

  test('a clip shows its shape, its city and what it sells, and is shared with its own link', async ({ resident }) => {
    const { page, context } = await resident('marina');
    const { flashes } = await (await context.request.get('/api/flash?limit=30')).json();
    const selling = flashes.find((clip: { product: object | null }) => clip.product);
    await page.goto(`/flash?v=${selling.id}`);
    const slide = page.locator(`[data-id="${selling.id}"]`);
    await expect(slide.getByRole('link', { name: selling.product.title })).toHaveAttribute('href', `/anuncio/${selling.product.id}`);
    await slide.getByRole('button', { name: 'Compartilhar' }).click();
    const sheet = page.getByRole('dialog', { name: 'Compartilhar Rivir' });
    await expect(sheet.getByRole('link', { name: 'WhatsApp' })).toHaveAttribute(
      'href',
      new RegExp(encodeURIComponent(`/flash?v=${selling.id}`)),
    );
    expect(await page.locator('.reels video').evaluateAll((all: HTMLVideoElement[]) => all.every(({ paused }) => paused))).toBe(true);
  });
});
