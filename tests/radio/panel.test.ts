import { expect, test } from '../support/fixtures';
import { openMicrophones, withWebRtc } from '../support/sound';
import { hire } from '../support/staff';
import { hold, letGo, talkButton, tuneIn } from './talking';

test.use({ ...withWebRtc, settings: { RADIO_TURN_S: '60' } });

test('a finger, a key and a screen reader can hold the talk button', async ({ someone }) => {
  const ana = await someone('Ana', { viewport: { width: 390, height: 664 }, hasTouch: true });
  const { page } = ana;
  await tuneIn(ana);
  const button = talkButton(page);
  const expectTalking = (talking: boolean) => expect(button).toContainText(talking ? 'TRANSMITINDO' : 'SEGURE PARA FALAR');
  await expect(button, 'in the reach of a thumb').toBeInViewport({ ratio: 1 });
  const meters = await page.evaluateHandle(() => {
    const contexts = new Set<AudioContext>();
    const { createMediaStreamSource } = AudioContext.prototype;
    AudioContext.prototype.createMediaStreamSource = function (stream) {
      contexts.add(this);
      return createMediaStreamSource.call(this, stream);
    };
    return contexts;
  });

  await test.step('finger', async () => {
    const opened = page.evaluate(
      () => new Promise((resolve) => addEventListener('contextmenu', (event) => resolve(!event.defaultPrevented), { once: true })),
    );
    const { x, y, width, height } = (await button.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
    const touch = await page.context().newCDPSession(page);
    const finger = { x: x + width / 2, y: y + height / 2 };
    await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
    await expectTalking(true);
    await button.dispatchEvent('contextmenu'); // what a phone's long press leads to
    expect(await opened, 'a menu').toBe(false);
    await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: finger.x, y: 60 }] });
    await expectTalking(true);
    expect(await page.evaluate(() => String(getSelection())), 'selected text').toBe('');
    await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await expectTalking(false);
  });
  await test.step('key', async () => {
    await button.focus();
    await page.keyboard.down('Space');
    await page.keyboard.down('Space'); // repeated by the system
    await expectTalking(true);
    await page.keyboard.up('Space');
    await expectTalking(false);
  });
  await test.step('screen reader', async () => {
    await button.evaluate((element: HTMLElement) => element.click());
    await expectTalking(true);
    await button.evaluate((element: HTMLElement) => element.click());
    await expectTalking(false);
  });
  await test.step('screen reader, while somebody else speaks', async () => {
    const beto = await someone('Beto');
    await tuneIn(beto);
    await hold(beto.page);
    await expect(button).toContainText('CANAL OCUPADO');
    await button.evaluate((element: HTMLElement) => element.click());
    await expect(page.locator('#radio-msg')).toContainText('Você é o 1º da fila.');
    await letGo(beto.page);
    await expect(button).toContainText('É A SUA VEZ');
    await button.evaluate((element: HTMLElement) => element.click());
    await expectTalking(true);
    await button.evaluate((element: HTMLElement) => element.click());
    await expectTalking(false);
  });
  await expect.poll(() => openMicrophones(page)).toBe(0);
  const meterStates = () => meters.evaluate((contexts) => [...new Set([...contexts].map(({ state }) => state))]);
  await expect.poll(meterStates, 'nothing goes on measuring').toEqual(['closed']);
});

test('a moderator silences a listener, frees their voice and ends a transmission', async ({ someone, changeTown }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  await changeTown(hire(`id = '${ana.user.sub}'`, 'moderador'));
  await tuneIn(ana, beto);
  const moderate = async (step: string) => {
    await ana.page.getByRole('button', { name: 'Moderar Beto' }).click();
    await ana.page.getByRole('button', { name: step }).click();
  };
  await moderate('Silenciar');
  await expect(talkButton(beto.page)).toBeDisabled();
  await expect(talkButton(beto.page)).toContainText('VOCÊ ESTÁ SILENCIADO');
  await moderate('Liberar voz');
  await moderate('Bloquear');
  await ana.page.getByRole('dialog', { name: 'Bloquear Beto?' }).getByRole('button', { name: 'Voltar' }).click();
  await talkButton(beto.page).hover();
  await beto.page.mouse.down();
  await ana.page.getByRole('button', { name: 'Encerrar transmissão' }).click();
  await expect(beto.page.locator('#radio-msg')).toHaveText('Um moderador encerrou a sua transmissão.');
  await expect.poll(() => openMicrophones(beto.page)).toBe(0);
});
