import { test } from '../support/fixtures';
import { openMicrophones, withWebRtc } from '../support/sound';
import { expect, expectVoices, hold, letGo, talkButton, tuneIn } from './talking';

test.use(withWebRtc);

test('whoever holds the button is heard, and the others wait in line', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  await tuneIn(ana, beto);
  expect(await openMicrophones(ana.page)).toBe(0);

  await hold(ana.page);
  await expect(talkButton(ana.page)).toContainText('TRANSMITINDO');
  await expectVoices(beto.page, 1);
  await expect(beto.page.locator('audio[data-radio]')).toHaveJSProperty('paused', false);
  await hold(beto.page);
  await expect(beto.page.locator('#radio-msg')).toHaveText('Canal ocupado com Ana. Você é o 1º da fila.');
  await letGo(beto.page);
  await letGo(ana.page);
  await expect.poll(() => openMicrophones(ana.page)).toBe(0);
  await expect(talkButton(beto.page)).toContainText('É A SUA VEZ');
  await hold(beto.page);
  await expectVoices(ana.page, 1);
});
