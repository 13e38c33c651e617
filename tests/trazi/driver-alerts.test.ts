import { findBrowser } from '../../tools/browser';
import { expect, test } from '../support/fixtures';
import { startPushService, subscribeAt } from '../support/push-service';
import { countSounds } from '../support/sound';
import { askForRide, call, HERE } from './two-sides';

test.use({ demo: true, launchOptions: ({ launchOptions }, use) => use({ ...launchOptions, executablePath: findBrowser(true) }) });

test('a ride reaches a driver who looks elsewhere: by the sound within the service, by a push anywhere', async ({ resident }) => {
  const device = await startPushService();
  const allowed = {
    serviceWorkers: 'allow',
    permissions: ['notifications', 'geolocation'],
    viewport: { width: 390, height: 844 },
  } as const;
  const { page, context } = await resident('motorista', { ...allowed, permissions: [...allowed.permissions] });
  const marina = await resident('marina');
  await subscribeAt(context, device);
  await countSounds({ page, context });
  await page.goto('/motorista');
  await page.getByRole('tab', { name: 'Conta' }).click();
  await expect(page.getByText('Avisos ligados neste aparelho'), 'with the next refresh').toBeVisible();
  await page.getByRole('button', { name: 'Desligar avisos' }).click();
  await expect(page.getByText('Avisos desligados')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Testar aviso' })).toBeDisabled();
  await page.getByRole('button', { name: 'Ficar online' }).click(); // turns them on again
  await expect(page.getByText('Avisos ligados neste aparelho')).toBeVisible();
  await page.getByRole('button', { name: 'Testar aviso' }).click();
  await expect(page.locator('#mot-avisos-msg')).toHaveText(/^Teste enviado/);
  expect(device.received).toHaveLength(1);

  const { code } = await askForRide(marina.context.request);
  await expect.poll(() => device.received.length).toBe(2);
  await expect.poll(() => page.evaluate(() => window.sounds)).toBe(1);
  await call(marina.context.request, `rides/${code}/cancel`);
  await page.getByRole('link', { name: 'Voltar ao Trazi' }).click();
  await expect(page).toHaveURL(/\/trazi$/);
  await askForRide(marina.context.request, { origin: HERE });
  await expect.poll(() => page.evaluate(() => window.sounds), { timeout: 25_000 }).toBe(2);
  device.stop();
});
