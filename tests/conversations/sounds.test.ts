import type { Sons } from '../../client/conversations/sounds/sons.module';
import { bundle } from '../support/bundle';
import { expect, test } from '../support/fixtures';

type Heard = Window & { Sons: Sons; heard: string[] };

test('a ring waits for the first tap or key, one that was stopped is never heard, and a chime is heard now or never', async ({ guest }) => {
  const { page } = await guest();
  await page.addInitScript(() => {
    const heard: string[] = [];
    const contexts = new Set<BaseAudioContext>(); // a phone unlocks each by a tap of its own, and has few
    const { start } = AudioBufferSourceNode.prototype;
    AudioBufferSourceNode.prototype.start = function () {
      heard.push(`${this.buffer?.duration.toFixed(1)} s${this.loop ? ', again and again' : ''}`);
      start.call(this);
    };
    const { start: startTone } = OscillatorNode.prototype;
    OscillatorNode.prototype.start = function () {
      contexts.add(this.context);
      heard.push(`chime of ${contexts.size}`);
      startTone.call(this);
    };
    Object.assign(window, { heard });
  });
  // It rings as the page opens, because what a test runs later counts as a tap.
  const player = await bundle(`import './conversations/sounds/sons.module';`);
  const ring = 'Sons.mensagem(); Sons.toque(); Sons.chamando(); Sons.pararChamando();';
  await page.addInitScript(`addEventListener('DOMContentLoaded', () => { ${player} ${ring} })`);
  const play = (...names: (keyof Sons)[]) =>
    page.evaluate((all) => {
      for (const name of all) void (window as never as Heard).Sons[name]();
    }, names);
  const heard = () => page.evaluate(() => (window as never as Heard).heard.splice(0));

  await page.goto('/redefinir', { waitUntil: 'networkidle' });
  expect(await heard()).toEqual([]);
  await page.keyboard.press('Shift');
  await expect.poll(heard).toEqual(['3.2 s, again and again']);

  await play('toque', 'pararTudo', 'atendeu');
  await expect.poll(heard).toEqual(['1.1 s']);

  await play('mensagem');
  await expect.poll(heard).toEqual(['chime of 1']);
  await play('mensagem');
  await expect.poll(heard).toEqual(['chime of 1']);

  // A file that can't be decoded, or no audio graph at all: a plain element plays it.
  await page.route('**/sons/desligou.wav*', (route) => route.fulfill({ contentType: 'audio/wav', body: 'nada' }));
  const plain = page.waitForRequest((request) => request.url().includes('desligou') && request.resourceType() === 'media');
  await play('desligou');
  await plain;
});
