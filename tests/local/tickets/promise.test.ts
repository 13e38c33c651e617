import { readlinkSync } from 'node:fs';
import { type BrowserContext, chromium, type Page } from '@playwright/test';
import { findBrowser } from '../../../tools/browser';
import { expect, test, workerReady } from '../../support/fixtures';
import { seededRandom } from '../../support/random';
import { organise } from './steps';

/** Types a code and gives when that was. */
async function read(page: Page, code: string) {
  const field = page.getByRole('textbox', { name: 'Código do ingresso' });
  const from = Date.now();
  await field.fill(code);
  await field.press('Enter');
  await expect(field).toHaveValue('');
  return { code, from, until: Date.now() };
}

test(
  '60 readings without network, a killed browser in between, and then a server that refuses, delays and loses answers: each counts once, with its own time',
  { tag: '@long' },
  async ({ account, launchOptions }, info) => {
    test.setTimeout(180_000);
    const event = await organise(await account('Ana'));
    const codes = await event.issue({ count: 60 });
    const open = () => {
      const options = { ...launchOptions, executablePath: findBrowser(true), serviceWorkers: 'allow' } as const;
      return chromium.launchPersistentContext(info.outputPath('door'), options);
    };
    const kill = (context: BrowserContext) => {
      const ended = new Promise((resolve) => context.once('close', resolve));
      process.kill(Number(readlinkSync(info.outputPath('door/SingletonLock')).split('-').at(-1)), 'SIGKILL');
      return ended;
    };

    let context = await open();
    let page = await context.newPage();
    await page.goto(event.door); // opened once, never seen again with network
    await expect(page.getByText('entradas agora')).toBeVisible();
    await workerReady(page);
    const address = `${event.path}/door/info`;
    await expect.poll(() => page.evaluate((path) => caches.match(path, { ignoreSearch: true }).then(Boolean), address)).toBe(true);
    await context.setOffline(true);
    const reads = [];
    for (const code of codes.slice(0, 30)) reads.push(await read(page, code));
    await kill(context);

    context = await open();
    await context.setOffline(true);
    page = await context.newPage();
    await page.goto(event.door);
    await expect(page.getByText('📴 30 leitura(s) guardada(s) no aparelho.')).toBeVisible();
    for (const code of codes.slice(30)) reads.push(await read(page, code));
    await expect(page.getByText('📴 60 leitura(s) guardada(s) no aparelho.')).toBeVisible();

    const random = seededRandom();
    await context.route('**/redeem', async (route) => {
      const luck = random();
      if (luck < 0.1) return route.fulfill({ status: 503, json: { error: 'Volte já.' } });
      if (luck < 0.15) return route.fulfill({ status: 429, json: { error: 'Muitas leituras seguidas.' } });
      if (luck < 0.2) return route.fulfill({ contentType: 'text/html', body: '<h1>Entre no Wi-Fi</h1>' });
      if (luck < 0.25) return route.abort();
      const response = await route.fetch();
      if (luck < 0.4) return route.abort(); // counted, and the door never learns of it
      if (luck < 0.45) await new Promise((resolve) => setTimeout(resolve, 1000));
      return route.fulfill({ response });
    });
    await context.setOffline(false);
    await expect(async () => {
      const sendNow = page.getByRole('button', { name: 'Enviar agora' });
      if (await sendNow.isVisible()) await sendNow.click({ timeout: 500 }); // the page also sends by itself
      await expect(page.getByText('guardada(s) no aparelho')).toBeHidden({ timeout: 500 });
    }).toPass({ timeout: 90_000, intervals: [100] });
    await context.close();

    expect(await event.numbers()).toMatchObject({ entradas: 60, presenca_pct: 100, tentativas_duplicadas: 0 });
    const tickets = new Map((await event.tickets()).map((ticket) => [ticket.code, ticket]));
    for (const { code, from, until } of reads) {
      expect(tickets.get(code)?.used_at).toBeGreaterThanOrEqual(from);
      expect(tickets.get(code)?.used_at).toBeLessThanOrEqual(until);
    }
  },
);
