import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';
import { startFlakyProxy } from '../support/flaky-proxy';
import { lastTapAt, microphones, nextAudioAt, voices, withWebRtc } from '../support/sound';
import { connect, dial, expectVoices, press, readyToTalk } from './calling';

// Every time here is taken on the pages, so the test runner's own delays on a busy machine do not count.
test.use(withWebRtc);

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Infinity;

test('a call starts within a second of the answer, and the other microphone closes within a second of its end', { tag: '@long' }, async ({
  someone,
}) => {
  test.slow();
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  await readyToTalk(ana, beto);
  const [startMs, closeMs]: [number[], number[]] = [[], []];
  while (startMs.length < 7) {
    await dial(ana, beto);
    await beto.page.getByRole('button', { name: 'Atender' }).waitFor();
    const [anaHears, betoHears] = await Promise.all([nextAudioAt(ana.page), nextAudioAt(beto.page), press(beto.page, 'Atender')]);
    startMs.push(Math.max(anaHears, betoHears) - (await lastTapAt(beto.page)));

    // The worst moment to hang up: the other page has just polled.
    await ana.page.waitForResponse('**/api/voz/poll*');
    await beto.page.getByRole('button', { name: 'Desligar' }).dispatchEvent('click');
    await ana.page.waitForFunction(() => window.mediaLog.microphones.at(-1)?.closedAt);
    closeMs.push(((await microphones(ana.page)).at(-1)?.closedAt ?? Infinity) - (await lastTapAt(beto.page)));
  }
  expect(median(startMs), `started after ${startMs} ms`).toBeLessThan(1000);
  expect(Math.max(...startMs), `started after ${startMs} ms`).toBeLessThan(2000);
  expect(Math.max(...closeMs), `closed after ${closeMs} ms`).toBeLessThan(1000);
});

/** Over the next two seconds of playout: the share of packets that were lost, and of samples that the browser made up. */
const measureLoss = (page: Page) =>
  page.evaluate(async () => {
    const read = async () =>
      [...((await window.mediaLog.connections[0]?.getStats())?.values() ?? [])].find(({ type }) => type === 'inbound-rtp');
    const start = await read();
    let end = start;
    while (end.totalSamplesDuration < start.totalSamplesDuration + 2)
      end = await new Promise((resolve) => setTimeout(resolve, 200)).then(read);
    const grown = (field: string) => end[field] - start[field];
    return { lost: grown('packetsLost') / grown('packetsReceived'), concealed: grown('concealedSamples') / grown('totalSamplesReceived') };
  });

test('a call withstands packet loss and a tunnel', { tag: '@long' }, async ({ someone }) => {
  test.slow();
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const network = await startFlakyProxy(ana, beto);
  await readyToTalk(ana, beto);
  await connect(ana, beto);

  network.dropEvery(10);
  // The median, because a machine that stalls for a moment makes up samples too.
  const stretches = [];
  while (stretches.length < 7) stretches.push(await measureLoss(ana.page));
  expect(median(stretches.map(({ lost }) => lost))).toBeGreaterThan(0.09);
  expect(median(stretches.map(({ concealed }) => concealed)), JSON.stringify(stretches)).toBeLessThanOrEqual(0.01);
  network.dropEvery(0);

  await network.cut();
  await ana.page.getByText('Tentando novamente…').waitFor();
  await dial(ana, beto); // the server cannot be asked whether the first call is over
  await expect(ana.page.getByText('Você já está em uma chamada.')).toBeVisible();
  // From here on a browser never recovers by itself.
  for (const { page } of [ana, beto]) await page.waitForFunction(() => window.mediaLog.connections[0]?.connectionState === 'failed');
  expect(await voices(ana.page)).toBe(0);
  const [anaHears, betoHears, restoredAt] = await Promise.all([
    nextAudioAt(ana.page),
    nextAudioAt(beto.page),
    network.restore().then(Date.now),
  ]);
  expect(Math.max(anaHears, betoHears) - restoredAt).toBeLessThan(2000);
  for (const { page } of [ana, beto]) await expectVoices(page, 1);
  network.close();
});
