import { befriend, dial, press, ready } from '../conversations/calling';
import { expect, test } from '../support/fixtures';

test('a debater publishes a cut of the camera and of the screen, and nobody else does', async ({ someone }) => {
  test.slow();
  const [ana, caio] = [await someone('Ana'), await someone('Caio')];
  await befriend(ana, caio);
  await ready(caio.page);
  const { page, context } = ana;
  const debate = { title: 'Frevo ou maracatu?', side_a: 'Frevo', side_b: 'Maracatu', format: 'split' };
  const { code } = (await (await context.request.post('/api/flash-debates', { data: debate })).json()).debate;
  const alerts: string[] = [];
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  await page.addInitScript(() => {
    // Sharing is refused at first. Then it ends when the person stops it, long before the 30 seconds.
    let asked = 0;
    navigator.mediaDevices.getDisplayMedia = async () => {
      if (!asked++) throw new DOMException('Permission denied', 'NotAllowedError');
      const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
      const pen = canvas.getContext('2d');
      let x = 0;
      const drawing = setInterval(() => pen?.fillRect(x++ % 320, 0, 9, 180), 40);
      const stream = canvas.captureStream(25);
      setTimeout(() => {
        clearInterval(drawing);
        for (const track of stream.getTracks()) track.stop();
      }, 4000);
      return stream;
    };
  });
  const choose = async (name: string) => {
    await page.getByRole('button', { name: 'Mais ações' }).click();
    await page.getByRole('button', { name }).click();
  };
  const published = async () =>
    (await (await context.request.get('/api/flash')).json()).flashes.map(({ title, caption }: Record<string, string>) => [title, caption]);

  await page.goto(`/debate?d=${code}`);
  await choose('Gravar corte (15s)');
  await expect.poll(() => alerts).toEqual(['Entre em um lado com câmera para gravar um corte.']);
  await choose('Gravar sala (30s)');
  await expect.poll(() => alerts.slice(1)).toEqual(['Erro ao gravar sala.']);
  await choose('Gravar sala (30s)');
  await expect(page.getByText('Gravação publicada no Rivir!')).toBeVisible({ timeout: 40_000 });
  expect(await published()).toEqual([['Gravação do debate', 'Gravação: Frevo ou maracatu?']]);

  await page.getByRole('button', { name: 'Entrar no Lado A' }).click();
  await expect.poll(() => page.locator('.debate-local').evaluate((video: HTMLVideoElement) => video.videoWidth)).toBeGreaterThan(0);
  await choose('Gravar corte (15s)');
  // A call takes the camera's microphone: the cut ends there, and not with seconds of black silence.
  const sentEarly = page.waitForRequest('**/api/upload', { timeout: 14_000 });
  await Promise.all([sentEarly, dial(caio, ana), press(page, 'Atender')]);
  await expect(page.getByText('Corte publicado no Rivir!')).toBeVisible({ timeout: 60_000 });
  expect((await published())[0]).toEqual(['Corte do debate', 'Corte do debate: Frevo ou maracatu?']);
  expect(alerts).toHaveLength(2);
});
