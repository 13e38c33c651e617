import { expect, test } from '../support/fixtures';
import { startServer } from '../support/server';

test('whoever opens the app is seen by the others within seconds, unless they hide', async ({ someone, guest }) => {
  const [ana, beto, caio, dora] = await Promise.all([someone('Ana Lima'), someone('Beto'), someone('Caio'), guest()]);
  await caio.context.addInitScript(() => localStorage.setItem('vorale.presenca.visivel', '0'));
  await ana.page.goto('/');
  await expect(ana.page.locator('#online-list')).toContainText('Ana Lima');

  await Promise.all([caio.page.goto('/'), dora.page.goto('/')]);
  await expect(caio.page.locator('#online-list')).toContainText('Ana Lima');
  await expect(dora.page.locator('#online-list')).toHaveText('Entre para ver quem está online agora.');

  await beto.page.goto('/');
  await expect(ana.page.locator('#online-list')).toContainText('Beto', { timeout: 15_000 });
  await expect(ana.page.locator('#online-list')).not.toContainText('Caio');
});

test('whoever has gone is not online any more', async ({ playwright }) => {
  const server = await startServer({ DATA_DIR: test.info().outputPath('town'), DEMO: '0', PRESENCE_S: '1' });
  const ana = await playwright.request.newContext({ baseURL: server.url });
  const data = { nome: 'Ana', cidade: 'recife-pe', email: 'ana@exemplo.com.br', senha: 'segredo123' };
  expect((await ana.post('/api/auth/register', { data })).ok()).toBe(true);
  await ana.post('/api/presence/heartbeat', { data: { city: 'todas' } });
  const online = async (city: string) => (await (await ana.get(`/api/presence/online?city=${city}`)).json()).total;
  expect([await online('recife-pe'), await online('olinda-pe')]).toEqual([1, 0]); // she lives in Recife and looks at the whole country
  await expect.poll(() => online('recife-pe')).toBe(0);
  await server.stop();
});
