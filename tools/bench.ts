import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout } from 'node:timers/promises';
import { type Browser, type BrowserContext, type CDPSession, chromium } from '@playwright/test';
import { returnVisitor } from '../tests/support/returning-visitor';
import { startServer } from '../tests/support/server';
import { type BarePage, openBarePage } from './bare-page';
import { benchRadio } from './bench-radio';
import { benchStudio } from './bench-studio';
import { ensureBrowser } from './browser';
import { buildClient } from './build';

/**
 * What the first screen costs, how the feed carries a long read, and the short videos a long evening. Targets: at most 50 kB
 * until the first card; on the slow phone no more than 1.7 times what a plain page needs that draws the same posts; 400 posts in at most 12 MB of heap, at most 0.3 % of
 * frames over 50 ms; the next short video moves 200 ms after the finger lifts, and 200 of them weigh no more than 20.
 */
const member = { login: 'marina', senha: 'vorale123' };
const phone = { viewport: { width: 412, height: 823 }, deviceScaleFactor: 2.6, isMobile: true, hasTouch: true };
const slowDown = (cdp: Pick<CDPSession, 'send'>, rate = 4) => cdp.send('Emulation.setCPUThrottlingRate', { rate });

/** The same posts, and nothing else: what the phone and the line cost whoever draws a feed. */
const PLAIN_PAGE = `<!doctype html><meta name="viewport" content="width=device-width"><title>Posts</title><main></main><script>
  fetch('/api/feed').then((reply) => reply.json()).then(({ posts }) => {
    for (const { id, body } of posts) {
      const card = document.createElement('article');
      card.dataset.postId = id;
      card.textContent = body;
      document.querySelector('main').append(card);
    }
  });
</script>`;

/**
 * A connection of 1.6 Mbit/s on which every answer takes 150 ms longer. It stands before the server, because what the browser
 * itself slows down is the page alone, and not the worker that asks in its place.
 */
async function startSlowProxy(to: string) {
  let free = 0;
  let slow = true;
  const proxy = createServer(async (incoming, answer) => {
    if (slow) await setTimeout(150);
    if (incoming.url === '/plain') return answer.setHeader('Content-Type', 'text/html').end(PLAIN_PAGE);
    const { method, headers } = incoming;
    const passed = request(to + incoming.url, { method, headers }, async (upstream) => {
      answer.writeHead(upstream.statusCode ?? 0, upstream.headers);
      for await (const part of upstream) {
        if (slow) {
          free = Math.max(free, performance.now()) + part.length / 200;
          await setTimeout(free - performance.now());
        }
        answer.write(part);
      }
      answer.end();
    });
    passed.on('error', () => answer.destroy());
    incoming.pipe(passed);
  }).listen(0, '127.0.0.1');
  await once(proxy, 'listening');
  return {
    url: `http://localhost:${(proxy.address() as AddressInfo).port}`,
    /** What comes after the first card is not measured, and need not be waited for. */
    bypass(now: boolean) {
      slow = !now;
      free = 0;
    },
    stop: () => proxy.close().closeAllConnections(),
  };
}

type SlowProxy = Awaited<ReturnType<typeof startSlowProxy>>;

/** The page itself notes when its first card is painted and what had arrived by then: asking it earlier would slow it down. */
const recordFirstCard = `
  requestAnimationFrame(function look() {
    const card = document.querySelector('[data-post-id]');
    requestAnimationFrame(card?.getBoundingClientRect().height ? note : look);
  });
  function note(now) {
    const arrived = performance.getEntries().filter(({ responseEnd, initiatorType }) => responseEnd && responseEnd < now && initiatorType !== 'img');
    console.log('first card', now, arrived.reduce((sum, { transferSize }) => sum + transferSize, 0));
  }`;

/** Opens the feed and waits for its first card: bytes without pictures, and seconds. */
async function visit(context: BrowserContext, proxy?: SlowProxy, path = '/') {
  const page = await context.newPage();
  const cdp = await context.newCDPSession(page);
  if (proxy) await slowDown(cdp);
  proxy?.bypass(false);
  await page.addInitScript(recordFirstCard);
  const noted = page.waitForEvent('console', (message) => message.text().startsWith('first card'));
  await page.goto(path, { waitUntil: 'commit' });
  const [ms, bytes] = (await noted).text().split(' ').slice(2).map(Number) as [number, number];
  proxy?.bypass(true);
  await slowDown(cdp, 1);
  // The last things that the next visit finds on the device.
  if (path === '/') {
    await page.waitForSelector('html[data-fonts]');
    await page.evaluate('navigator.serviceWorker.ready');
  }
  await page.close();
  return { kB: Math.round(bytes / 100) / 10, s: Math.round(ms / 10) / 100 };
}

async function firstCard(browser: Browser, baseURL: string, proxy?: SlowProxy) {
  const runs: Record<'cold' | 'warm' | 'plain', { kB: number; s: number }[]> = { cold: [], warm: [], plain: [] };
  for (let i = 0; i < 5; i++) {
    const context = await browser.newContext({ baseURL, ...phone });
    runs.cold.push(await visit(context, proxy));
    runs.warm.push(await visit(context, proxy));
    await context.close();
    if (!proxy) continue;
    const other = await browser.newContext({ baseURL, ...phone });
    runs.plain.push(await visit(other, proxy, '/plain'));
    await other.close();
  }
  const median = (kind: keyof typeof runs) => runs[kind].sort((a, b) => a.s - b.s)[2] ?? { kB: 0, s: 0 };
  for (const kind of ['cold', 'warm'] as const) {
    const { s, kB } = median(kind);
    const ratio = proxy ? `, ${(s / median('plain').s).toFixed(1)} times a plain page` : '';
    console.log(`${proxy ? 'slow phone' : 'unthrottled'}, ${kind}: first card after ${s} s, ${kB} kB${ratio}`);
  }
}

/** How many pixels a finger moves in a frame. With what glides after, that is about three screens a second, and seven. */
const BRISK_PX_PER_FRAME = 19;
const FLING_PX_PER_FRAME = 30;

/** Opens an address as a member does on the slow phone. */
async function openOnPhone(browser: Browser, baseURL: string, signedIn: BrowserContext, path = '/') {
  const page = await openBarePage(browser);
  await page.send('Emulation.setDeviceMetricsOverride', { ...phone.viewport, deviceScaleFactor: phone.deviceScaleFactor, mobile: true });
  await page.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  // A guest's feed ends with an invitation.
  for (const { name, value } of await signedIn.cookies()) await page.send('Network.setCookie', { name, value, url: baseURL });
  await page.goto(`${baseURL}/favicon.svg`);
  await page.evaluate(returnVisitor);
  await page.goto(baseURL + path);
  await page.evaluate('navigator.serviceWorker.ready'); // the last of what a first visit does
  await slowDown(page);
  return page;
}

/** What a page holds, once it has thrown away what it does not need. */
async function readMemory(page: BarePage) {
  await page.send('HeapProfiler.collectGarbage');
  const { usedSize, embedderHeapUsedSize } = await page.send('Runtime.getHeapUsage');
  const { nodes } = await page.send('Memory.getDOMCounters');
  const MB = (bytes: number) => `${(bytes / 1e6).toFixed(1)} MB`;
  const elements = await page.evaluate(`document.querySelectorAll('*').length`);
  return `${MB(usedSize)} of heap, ${MB(embedderHeapUsedSize)} for ${elements} elements; ${nodes} nodes, on the page or not`;
}

/** Scrolls on the slow processor through 400 posts while they arrive, all the way back, and down again. */
async function longRead(browser: Browser, baseURL: string, signedIn: BrowserContext) {
  const page = await openOnPhone(browser, baseURL, signedIn);
  await swipe(page, 'while they arrive', -BRISK_PX_PER_FRAME, `document.querySelectorAll('.card-post').length >= 400`);
  await swipe(page, 'back through all 400', BRISK_PX_PER_FRAME, 'scrollY < 1000');
  await swipe(page, 'flung through them', -FLING_PX_PER_FRAME, 'scrollY > document.documentElement.scrollHeight - 5000');

  await setTimeout(3000); // the last swipe glides out
  console.log(`400 posts: ${await readMemory(page)}`);
  await page.close();
}

const recordFrames = `{
  const times = (window.frameTimes = []);
  const tasks = (window.longTasks = []);
  new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({ type: 'longtask' });
  let last;
  requestAnimationFrame(function count(now) {
    if (last) times.push(now - last);
    last = now;
    if (times === frameTimes) requestAnimationFrame(count);
  });
}`;

/** Swipes with a finger, and prints how long the frames took and how far it got: the browser's own made-up gesture moves nothing. */
async function swipe(page: BarePage, what: string, pace: number, arrived: string) {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', step?: number) =>
    page.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: step === undefined ? [] : [{ x: 8, y: (pace < 0 ? 700 : 130) + step * pace }],
    });
  const [from, began] = [await page.evaluate<number>('scrollY'), performance.now()];
  const seconds = () => (performance.now() - began) / 1000;
  await page.evaluate(recordFrames);
  while (!(await page.evaluate(arrived))) {
    if (seconds() > 240) throw new Error(`Scrolling ${what} never arrived.`);
    await touch('touchStart', 0);
    for (let step = 1; step < 20; step++) {
      void touch('touchMove', step); // a finger does not wait for the page
      await setTimeout(16);
    }
    await touch('touchEnd');
    await setTimeout(300); // it glides on
  }
  const frames = (await page.evaluate<number[]>('frameTimes')).map(Math.round).sort((a, b) => a - b);
  const at = (share: number) => frames[Math.floor(share * (frames.length - 1))];
  const speed = Math.round(Math.abs((await page.evaluate<number>('scrollY')) - from) / seconds());
  // Without a GPU a frame also waits for the drawing; the tasks are the page's own share.
  const tasks = await page.evaluate<number>('longTasks.length');
  const long = frames.filter((ms) => ms > 50).length;
  console.log(
    `slow phone, posts ${what}, ${speed} px/s: frames of ${at(0.5)} ms, 95 % within ${at(0.95)} ms, longest ${at(1)} ms; ${long} of ${frames.length} over 50 ms, and ${tasks} tasks`,
  );
}

/** Notes for each swipe how long after the finger has lifted the next clip shows a frame of its own. */
const recordFirstFrames = `{
  const waits = (window.frameWaits = []);
  addEventListener('pointerup', ({ timeStamp }) => {
    const feed = document.querySelector('#flash-feed');
    const next = feed.children[Math.round(feed.scrollTop / feed.clientHeight) + 1];
    requestAnimationFrame(function look() {
      const video = next.querySelector('video');
      if (video) video.requestVideoFrameCallback(() => waits.push(performance.now() - timeStamp));
      else requestAnimationFrame(look);
    });
  }, true);
}`;

/** Swipes on the slow processor, with a fast line, through 200 short videos. */
async function longEvening(browser: Browser, baseURL: string, signedIn: BrowserContext) {
  await publishClips(signedIn, 200);
  const page = await openOnPhone(browser, baseURL, signedIn, '/flash');
  await page.evaluate(recordFirstFrames);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    page.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 150, y }] });
  for (let seen = 1; seen <= 200; seen++) {
    await setTimeout(600); // a look at it
    if (seen === 20 || seen === 200) console.log(`${seen} clips: ${await readMemory(page)}`);
    await touch('touchStart', 600);
    for (let step = 1; step <= 6; step++) {
      void touch('touchMove', 600 - 25 * step);
      await setTimeout(16);
    }
    await touch('touchEnd');
  }
  const waits = (await page.evaluate<number[]>('frameWaits')).map(Math.round).sort((a, b) => a - b);
  const at = (share: number) => waits[Math.floor(share * (waits.length - 1))];
  console.log(
    `slow phone, from a swipe to the next clip's first frame: ${at(0.5)} ms, 95 % within ${at(0.95)} ms, longest ${at(1)} ms, of ${waits.length} swipes`,
  );
  await page.close();
}

/** Posts the clips of the town again and again. */
async function publishClips({ request }: BrowserContext, count: number) {
  const { flashes } = await (await request.get('/api/flash?limit=8')).json();
  const keys: string[] = [];
  for (const { video } of flashes) {
    const image = { name: 'clipe.mp4', mimeType: 'video/mp4', buffer: await (await request.get(video)).body() };
    keys.push((await (await request.post('/api/upload', { multipart: { image, target: 'flash' } })).json()).key);
  }
  for (let i = 1; i <= count; i++)
    await request.post('/api/posts', { data: { videoKey: keys[i % keys.length], body: `Clipe ${i}`, city: 'todas' } });
}

await buildClient();
const folder = 'test-results/bench';
const server = await startServer({ DATA_DIR: folder, POSTS_PER_DAY: '1000', CLIPS_PER_DAY: '1000' });
const browser = await chromium.launch({ executablePath: ensureBrowser(), args: ['--disable-background-networking'] });
try {
  // The town has 300 posts; the long read wants 400.
  const marina = await browser.newContext({ baseURL: server.url });
  await marina.request.post('/api/auth/login', { data: member });
  for (let i = 1; i <= 110; i++)
    await marina.request.post('/api/posts', { data: { body: `Recado ${i} da Rua da Aurora: a maré está baixa.`, city: 'todas' } });
  await firstCard(browser, server.url);
  const proxy = await startSlowProxy(server.url);
  await firstCard(browser, proxy.url, proxy);
  proxy.stop();
  await longRead(browser, server.url, marina);
  await longEvening(browser, server.url, marina);
  await benchStudio(server.url);
  await benchRadio(server.url);
} finally {
  await browser.close();
  await server.stop();
  rmSync(folder, { recursive: true, force: true });
}
