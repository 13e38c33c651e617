import type { Page, Request } from '@playwright/test';
import { befriend, dial, press } from '../conversations/calling';
import { expect, test } from '../support/fixtures';
import { startFlakyProxy } from '../support/flaky-proxy';
import { holdPermission, openMicrophones, withWebRtc } from '../support/sound';
import { expectVoices, hold, letGo, talkButton, tuneIn } from './talking';

test.use({ ...withWebRtc, settings: { RADIO_TURN_S: '60' } });

const expectMicrophones = (page: Page, count: number) => expect.poll(() => openMicrophones(page)).toBe(count);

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
  await expectMicrophones(ana.page, 0);
  await expect(talkButton(beto.page)).toContainText('É A SUA VEZ');
  await hold(beto.page);
  await expectVoices(ana.page, 1);
});

test('the microphone closes and the channel is free, however the button comes to be released', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  await tuneIn(ana, beto);

  const releases: Record<string, () => Promise<unknown>> = {
    'the system takes the finger': () => talkButton(ana.page).dispatchEvent('pointercancel', { pointerId: 1 }),
    'the window loses the focus': () => ana.page.evaluate(() => dispatchEvent(new Event('blur'))),
    'the tab is hidden': () =>
      ana.page.evaluate(() => {
        Object.defineProperty(document, 'hidden', { value: true, configurable: true });
        document.dispatchEvent(new Event('visibilitychange'));
        Reflect.deleteProperty(document, 'hidden');
      }),
    'another view opens': () => ana.page.locator('#ra-app-amador a[href="/"]').dispatchEvent('click'),
  };
  for (const [how, release] of Object.entries(releases))
    await test.step(how, async () => {
      await hold(ana.page);
      await expectVoices(beto.page, 1);
      await release();
      await expectMicrophones(ana.page, 0);
      await expect(talkButton(beto.page)).toContainText('SEGURE PARA FALAR');
      await letGo(ana.page);
    });
  await ana.page.goto('/radio');
  await tuneIn(ana);

  await test.step('the floor is granted only after the release', async () => {
    const requests: string[] = [];
    await ana.page.route('**/api/radio/sinal', async (route) => {
      const { acao } = route.request().postDataJSON();
      requests.push(acao);
      const response = await route.fetch();
      if (acao === 'pedir') await letGo(ana.page);
      if (acao === 'pedir') await expect(talkButton(beto.page)).toContainText('CANAL OCUPADO');
      await route.fulfill({ response });
    });
    await hold(ana.page);
    await expect.poll(() => requests).toContain('soltar');
    await expect(talkButton(beto.page)).toContainText('SEGURE PARA FALAR');
    await expectMicrophones(ana.page, 0);
    await ana.page.unrouteAll({ behavior: 'wait' }); // a release may still be on its way
  });

  await test.step('the browser still asks for permission', async () => {
    const grant = await holdPermission(ana.page);
    await hold(ana.page);
    await letGo(ana.page);
    await grant();
    await expectMicrophones(ana.page, 0);
  });

  await test.step('the tab is closed', async () => {
    await hold(ana.page);
    await expectVoices(beto.page, 1);
    await ana.page.close();
    await expect(talkButton(beto.page)).toContainText('SEGURE PARA FALAR');
    await expect(beto.page.locator('#radio-num-ouvintes')).toHaveText('1');
  });
});

test('whoever has been in a channel for hours hears through the relay, too', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  await tuneIn(ana, beto);
  await beto.page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 7 * 3_600_000;
  });
  const renewed = { urls: ['turn:127.0.0.1:9'], username: 'renewed', credential: 'renewed' };
  await beto.page.route('**/api/radio/ice', (route) => route.fulfill({ json: { iceServers: [renewed] } }));
  await hold(ana.page);
  await expectVoices(beto.page, 1);
  const used = await beto.page.evaluate(() => window.mediaLog.connections.at(-1)?.getConfiguration().iceServers);
  expect(used).toMatchObject([renewed]);
});

test('an answer that comes late neither opens a microphone nor ends a newer turn', async ({ someone }) => {
  const ana = await someone('Ana');
  await tuneIn(ana);
  const signal = (acao: string) => ana.context.request.post('/api/radio/sinal', { data: { acao, canal: 'br' } });
  const speaker = ana.page.locator('#radio-falante');
  const events: Record<string, () => Promise<unknown>> = {
    'the floor has gone on': async () => {
      await expect(speaker).toContainText('Ana');
      await signal('soltar');
      await expect(speaker).toContainText('Canal livre');
    },
    'the member has left': () => ana.page.evaluate(() => window.Radio?.sair()),
  };
  for (const [what, happen] of Object.entries(events))
    await test.step(what, async () => {
      const isRequest = (request: Request) => request.postDataJSON()?.acao === 'pedir';
      await ana.page.route('**/api/radio/sinal', async (route) => {
        const response = await route.fetch();
        if (isRequest(route.request())) await happen();
        await route.fulfill({ response });
      });
      const answered = ana.page.waitForResponse((response) => isRequest(response.request()));
      await hold(ana.page);
      await answered;
      await expectMicrophones(ana.page, 0);
      await letGo(ana.page);
      await ana.page.unrouteAll({ behavior: 'wait' }); // a release may still be on its way
    });

  await test.step('quick presses', async () => {
    await ana.page.evaluate(() => window.Radio?.entrar('br'));
    await expect(speaker).toContainText('Canal livre');
    const requests: string[] = [];
    await ana.page.route('**/api/radio/sinal', async (route) => {
      requests.push(route.request().postDataJSON().acao);
      const response = await route.fetch();
      await ana.page.waitForTimeout(300);
      await route.fulfill({ response });
    });
    for (const sent of [1, 3]) {
      await hold(ana.page);
      await expect.poll(() => requests.length, { intervals: [20] }).toBe(sent);
      await letGo(ana.page);
    }
    await hold(ana.page);
    await expect(talkButton(ana.page)).toContainText('TRANSMITINDO');
    expect(requests).toEqual(['pedir', 'soltar', 'pedir', 'soltar', 'pedir']);
  });
});

test('the last word is heard to its end', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  // Ana's microphone hums low, and her last word is a high tone.
  await ana.context.addInitScript(() => {
    if (!navigator.mediaDevices) return;
    navigator.mediaDevices.getUserMedia = async () => {
      const context = new AudioContext();
      const voice = new OscillatorNode(context, { frequency: 300 });
      const microphone = new MediaStreamAudioDestinationNode(context);
      voice.connect(microphone);
      voice.start();
      Object.assign(window, { voice });
      return microphone.stream;
    };
  });
  await tuneIn(ana, beto);
  await hold(ana.page);
  await expectVoices(beto.page, 1);

  /** For how many milliseconds Beto hears a tone of 1500 Hz. */
  const heard = beto.page.evaluate(async () => {
    const stream = document.querySelector<HTMLAudioElement>('audio[data-radio]')?.srcObject as MediaStream;
    const context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 1024, smoothingTimeConstant: 0 });
    new MediaStreamAudioSourceNode(context, { mediaStream: stream }).connect(analyser);
    const levels = new Uint8Array(analyser.frequencyBinCount);
    const bin = Math.round((1500 * analyser.fftSize) / context.sampleRate);
    const times: number[] = [];
    while (document.querySelector('audio[data-radio]')) {
      analyser.getByteFrequencyData(levels);
      if ((levels[bin] ?? 0) > 120) times.push(performance.now());
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
    return (times.at(-1) ?? 0) - (times[0] ?? 0);
  });
  await ana.page.evaluate(async () => {
    (window as unknown as { voice: OscillatorNode }).voice.frequency.value = 1500;
    await new Promise((resolve) => setTimeout(resolve, 250));
    document.querySelector('#radio-ptt')?.dispatchEvent(new PointerEvent('pointerup', { pointerId: 1 }));
  });
  expect(await heard).toBeGreaterThan(230);
  await expectMicrophones(ana.page, 0);
});

test('a cut line leaves nobody on the air who is not', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  const network = await startFlakyProxy(ana, beto);
  await tuneIn(ana, beto);
  await hold(ana.page);
  await expectVoices(beto.page, 1);

  await test.step('after some seconds the voice is back', async () => {
    await network.cut();
    await ana.page.waitForTimeout(4000);
    await network.restore();
    await expectVoices(beto.page, 1);
    await expect(talkButton(ana.page)).toContainText('TRANSMITINDO');
  });

  await test.step('after longer, the floor has gone on', async () => {
    await network.cut();
    await expect(talkButton(ana.page), 'she sees it before the line is back').not.toContainText('TRANSMITINDO');
    await ana.page.waitForTimeout(2000);
    await network.restore();
    for (const { page } of [ana, beto]) await expect(talkButton(page)).toContainText('SEGURE PARA FALAR');
    await expectMicrophones(ana.page, 0);
    await letGo(ana.page);
    await hold(beto.page);
    await expectVoices(ana.page, 1);
  });
  network.close();
});

test('a call silences the radio, and ends a turn', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  const caio = await someone('Caio');
  await befriend(ana, beto, caio);
  await tuneIn(ana, beto, caio);
  await hold(ana.page);
  await expectVoices(beto.page, 1);

  await dial(caio, beto);
  await press(beto.page, 'Atender');
  await expect(beto.page.locator('audio[data-radio]')).toHaveCount(0);
  await expectVoices(beto.page, 1); // Caio's
  await press(beto.page, 'Desligar');
  await expect(beto.page.locator('audio[data-radio]')).toHaveCount(1);
  await expectVoices(beto.page, 1);

  await dial(caio, ana);
  await ana.page.getByRole('button', { name: 'Atender' }).dispatchEvent('click'); // with another finger
  await expect(talkButton(beto.page)).toContainText('SEGURE PARA FALAR');
  await expectMicrophones(ana.page, 1);
});
