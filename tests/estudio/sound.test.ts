import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';
import { giveDevices } from './devices';
import { openProgramme } from './programme';

const VOICE_HERTZ = 500;
/** The bass of the first chord of "Lo-fi calmo", and the lower note of "Sino". */
const [BASS_HERTZ, BELL_HERTZ] = [110, 880];
const SILENT_DB = -80;

/** How loud one tone is in the programme now, in dB. */
const loudness = (page: Page, hertz: number) =>
  page.evaluate((hertz) => {
    const { analyser } = window as never as { analyser: AnalyserNode };
    const levels = new Float32Array(analyser.frequencyBinCount);
    analyser.getFloatFrequencyData(levels);
    return levels[Math.round((hertz * analyser.fftSize) / analyser.context.sampleRate)] ?? 0;
  }, hertz);

test('microphones, effects and music sound in the programme, and whoever speaks takes the stage', async ({ someone }) => {
  const ana = await someone('Ana');
  const { page } = ana;
  await giveDevices(ana, { colour: '#0000ff', hertz: VOICE_HERTZ });
  await ana.context.addInitScript(() => {
    const create = AudioContext.prototype.createMediaStreamDestination;
    AudioContext.prototype.createMediaStreamDestination = function () {
      const programme = create.call(this);
      const analyser = new AnalyserNode(this, { fftSize: 8192, smoothingTimeConstant: 0 });
      this.createMediaStreamSource(programme.stream).connect(analyser);
      Object.assign(window, { analyser });
      return programme;
    };
  });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await openProgramme(page);

  const microphone = page.locator('#permAudio');
  await microphone.click();
  const voice = () => loudness(page, VOICE_HERTZ);
  await expect.poll(voice).toBeGreaterThan(-30);
  let before = Number.NEGATIVE_INFINITY;
  const rise = async () => {
    const last = before;
    before = await voice();
    return before - last;
  };
  await expect.poll(rise, 'the measured moment is full of sound').toBeLessThan(0.5);
  const openAnew = async (setting: string) => {
    await press('Configurações');
    await page.getByRole('tab', { name: 'Áudio' }).click();
    await page.getByLabel(setting).uncheck();
    await page.keyboard.press('Escape');
  };
  await openAnew('Reduzir ruído de fundo');
  await expect.poll(voice, 'as loud as before, not twice').toBeCloseTo(before, 0);
  await microphone.click();
  await openAnew('Cancelar eco');
  await expect(microphone, 'what was off stays off').toHaveText('Desligado');
  await expect.poll(voice).toBeLessThan(SILENT_DB);
  await microphone.click();

  const row = page.locator('#microfones li');
  await row.getByRole('button').click();
  await expect.poll(voice).toBeLessThan(SILENT_DB);
  const width = () => row.locator('[data-nivel]').evaluate((bar: HTMLElement) => bar.style.width);
  await expect.poll(width, 'a muted microphone still moves its meter').toBe('100%');

  await press('Direção automática');
  await page.locator('#permImagem').click();
  await expect(page.locator('#statusPalco')).toHaveText('Ana no ar');

  await press('Sons');
  const bell = () => loudness(page, BELL_HERTZ);
  expect(await bell()).toBeLessThan(SILENT_DB);
  await press('Sino');
  await expect.poll(bell).toBeGreaterThan(-50);

  await press('Música');
  await press('Tocar');
  await expect(page.locator('#avisoDir')).toHaveText('Escolha uma faixa primeiro.');
  await press('Lo-fi calmo');
  await press('Tocar');
  const bass = () => loudness(page, BASS_HERTZ);
  await expect.poll(bass).toBeGreaterThan(-60);
  await press('Parar');
  await expect.poll(bass).toBeLessThan(SILENT_DB);
});
