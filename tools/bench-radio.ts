import { setTimeout as wait } from 'node:timers/promises';
import { type BrowserContext, chromium, type Page } from '@playwright/test';
import { returnVisitor } from '../tests/support/returning-visitor';
import { NO_MDNS, watchMedia } from '../tests/support/sound';
import { ensureBrowser } from './browser';

/** Where the scan waits while nobody speaks: it would leave another one. */
const CHANNEL = 'br';
const PRESSES = 15;

/**
 * How long after somebody has pressed the radio's talk button the others hear them: the first sound that is played, from a
 * microphone that opens at the press. Targets: 1 s in the median with one listener; with five 2 s, until the last one hears.
 */
export async function benchRadio(baseURL: string) {
  const args = ['--disable-background-networking', '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
  const browser = await chromium.launch({ executablePath: ensureBrowser(), args: [...args, NO_MDNS] });
  const tuneIn = async (name: string) => {
    // Without a graphics card, what moves on six pages would keep the processor from connecting them.
    const context = await browser.newContext({ baseURL, reducedMotion: 'reduce' });
    await context.addInitScript(returnVisitor);
    await signUp(context, name);
    const page = await context.newPage();
    await watchMedia({ context, page });
    await page.goto('/radio');
    await page.waitForFunction(() => window.Radio);
    await page.evaluate((channel) => window.Radio?.entrar(channel), CHANNEL);
    return page;
  };
  const speaker = await tuneIn('Ana');
  await speaker.evaluate(() => addEventListener('pointerdown', () => (window.mediaLog.lastTapAt = Date.now()), true));
  const listeners: Page[] = [];
  for (const count of [1, 5]) {
    while (listeners.length < count) listeners.push(await tuneIn(`Ouvinte ${listeners.length + 1}`));
    const times = [];
    for (let i = 0; i < PRESSES; i++) times.push(await timePress(speaker, listeners));
    times.sort((a, b) => a - b);
    console.log(
      `radio, from the press to the sound at ${count} listener(s): ${times[PRESSES >> 1]} ms in the median, longest ${times.at(-1)} ms`,
    );
  }
  await browser.close();
}

async function signUp({ request }: BrowserContext, nome: string) {
  const email = `${crypto.randomUUID()}@exemplo.com.br`;
  await request.post('/api/auth/register', { data: { nome, cidade: 'recife-pe', estado: 'pe', username: '', email, senha: 'segredo123' } });
}

async function timePress(speaker: Page, listeners: Page[]) {
  await wait(1500 + Math.random() * 1200); // anywhere between two polls
  const known = await Promise.all(listeners.map((page) => page.evaluate(() => window.mediaLog.connections.length)));
  await speaker.locator('#radio-ptt').hover();
  await speaker.mouse.down();
  const heard = await Promise.all(listeners.map((page, i) => page.evaluate(firstSoundAt, known[i] ?? 0)));
  const pressed = await speaker.evaluate(() => window.mediaLog.lastTapAt);
  await speaker.mouse.up();
  return Math.max(...heard) - pressed;
}

/** Resolves with the time at which a connection plays its first sound; infinite when a turn goes by without one. */
async function firstSoundAt(index: number) {
  for (const end = Date.now() + 15_000; Date.now() < end; ) {
    const stats = await window.mediaLog.connections[index]?.getStats();
    if ([...(stats?.values() ?? [])].some(({ jitterBufferEmittedCount }) => jitterBufferEmittedCount)) return Date.now();
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  return Infinity;
}
