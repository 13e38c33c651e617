import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout } from 'node:timers/promises';
import { type Browser, type BrowserContext, type CDPSession, chromium, type Page } from '@playwright/test';
import { greeted } from '../tests/greeted';
import { startServer } from '../tests/server';
import { ensureBrowser } from './browser';
import { buildClient } from './build';

/**
 * What the first screen costs, and how the feed carries a long read. Targets: at most 60 kB until the first card; on the
 * slow phone 1.0 s, on a second visit 0.6 s; 400 posts in at most 12 MB of heap, no frame over 50 ms.
 */
const member = { login: 'marina', senha: 'vorale123' };
const phone = { viewport: { width: 412, height: 823 }, deviceScaleFactor: 2.6, isMobile: true, hasTouch: true };
const slowDown = (cdp: CDPSession) => cdp.send('Emulation.setCPUThrottlingRate', { rate: 4 });

/**
 * A line of 1.6 Mbit/s on which every answer takes 150 ms longer. It stands before the server, because what the browser
 * itself slows down is the page alone, and not the worker that asks in its place.
 */
async function startSlowLine(to: string) {
  let free = 0;
  const line = createServer(async (asked, answer) => {
    await setTimeout(150);
    const { method, headers } = asked;
    const passed = request(to + asked.url, { method, headers }, async (given) => {
      answer.writeHead(given.statusCode ?? 0, given.headers);
      for await (const part of given) {
        free = Math.max(free, performance.now()) + part.length / 200;
        await setTimeout(free - performance.now());
        answer.write(part);
      }
      answer.end();
    });
    passed.on('error', () => answer.destroy());
    asked.pipe(passed);
  }).listen(0, '127.0.0.1');
  await once(line, 'listening');
  return { url: `http://localhost:${(line.address() as AddressInfo).port}`, stop: () => line.closeAllConnections() };
}

/** The page itself notes when its first card is painted and what had arrived by then: asking it earlier would slow it down. */
const noteFirstCard = `
  requestAnimationFrame(function look() {
    const card = document.querySelector('[data-post-id]');
    requestAnimationFrame(card?.getBoundingClientRect().height ? note : look);
  });
  function note(now) {
    const arrived = performance.getEntries().filter(({ responseEnd, initiatorType }) => responseEnd && responseEnd < now && initiatorType !== 'img');
    console.log('first card', now, arrived.reduce((sum, { transferSize }) => sum + transferSize, 0));
  }`;

/** Opens the feed and waits for its first card: bytes without pictures, and seconds. */
async function visit(context: BrowserContext, slow: boolean) {
  const page = await context.newPage();
  if (slow) await slowDown(await context.newCDPSession(page));
  await page.addInitScript(noteFirstCard);
  const noted = page.waitForEvent('console', (message) => message.text().startsWith('first card'));
  await page.goto('/', { waitUntil: 'commit' });
  const [ms, bytes] = (await noted).text().split(' ').slice(2).map(Number) as [number, number];
  // The last things that the next visit finds on the device.
  await page.waitForSelector('html[data-fonts]');
  await page.evaluate('navigator.serviceWorker.ready');
  await page.close();
  return { kB: Math.round(bytes / 100) / 10, s: Math.round(ms / 10) / 100 };
}

async function firstCard(browser: Browser, baseURL: string, slow: boolean) {
  const runs = [];
  for (let i = 0; i < 5; i++) {
    const context = await browser.newContext({ baseURL, ...phone });
    runs.push({ cold: await visit(context, slow), warm: await visit(context, slow) });
    await context.close();
  }
  for (const kind of ['cold', 'warm'] as const) {
    const median = runs.map((run) => run[kind]).sort((a, b) => a.s - b.s)[2];
    console.log(`${slow ? 'slow phone' : 'unthrottled'}, ${kind}: first card after ${median?.s} s, ${median?.kB} kB`);
  }
}

/** Reads 400 posts, then scrolls through them on the slow processor. */
async function longRead(browser: Browser, baseURL: string) {
  const context = await browser.newContext({ baseURL, storageState: greeted(baseURL), ...phone });
  await context.request.post('/api/auth/login', { data: member }); // a guest's feed ends with an invitation
  const page = await context.newPage();
  const cdp = await context.newCDPSession(page);
  await page.goto('/');
  const cards = page.locator('[data-post-id]');
  while ((await cards.count()) < 400) await page.evaluate(() => scrollTo(0, document.documentElement.scrollHeight));
  await page.waitForLoadState('networkidle');

  await cdp.send('HeapProfiler.collectGarbage');
  await cdp.send('Performance.enable');
  const { metrics } = await cdp.send('Performance.getMetrics');
  const heap = metrics.find(({ name }) => name === 'JSHeapUsedSize')?.value ?? 0;
  const elements = await page.evaluate(() => document.querySelectorAll('*').length);
  console.log(`${await cards.count()} posts: ${(heap / 1e6).toFixed(1)} MB of heap, ${elements} elements`);

  await page.evaluate(() => scrollTo(0, 0));
  await slowDown(cdp);
  const frames = await scrollThrough(page, cdp);
  const at = (share: number) => Math.round(frames[Math.floor(share * (frames.length - 1))] ?? 0);
  console.log(`scrolling on the slow processor: frames of ${at(0.5)} ms, 95 % within ${at(0.95)} ms, longest ${at(1)} ms`);
  await context.close();
}

async function scrollThrough(page: Page, cdp: CDPSession) {
  await page.evaluate(`
    window.frameTimes = [];
    let last = performance.now();
    requestAnimationFrame(function count(now) {
      frameTimes.push(now - last);
      last = now;
      requestAnimationFrame(count);
    })`);
  await cdp.send('Input.synthesizeScrollGesture', { x: 200, y: 600, yDistance: -20_000, speed: 2500, gestureSourceType: 'touch' });
  const frames = await page.evaluate<number[]>('frameTimes');
  return frames.slice(2).sort((a, b) => a - b);
}

await buildClient();
const folder = 'test-results/bench';
const server = await startServer({ DATA_DIR: folder });
const browser = await chromium.launch({ executablePath: ensureBrowser(), args: ['--disable-background-networking'] });
try {
  // The town has 300 posts; the long read wants 400.
  const marina = await browser.newContext({ baseURL: server.url });
  await marina.request.post('/api/auth/login', { data: member });
  for (let i = 1; i <= 110; i++)
    await marina.request.post('/api/posts', { data: { body: `Recado ${i} da Rua da Aurora: a maré está baixa.`, city: 'todas' } });
  await firstCard(browser, server.url, false);
  const line = await startSlowLine(server.url);
  await firstCard(browser, line.url, true);
  line.stop();
  await longRead(browser, server.url);
} finally {
  await browser.close();
  await server.stop();
  rmSync(folder, { recursive: true, force: true });
}
