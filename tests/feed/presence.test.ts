import { expect, test } from '../support/fixtures';

test('whoever opens the app is seen by the others within a minute, unless they hide', async ({ someone, guest }) => {
  const [ana, beto, caio, dora] = await Promise.all([someone('Ana Lima'), someone('Beto'), someone('Caio'), guest()]);
  await caio.context.addInitScript(() => localStorage.setItem('vorale.presenca.visivel', '0'));
  await ana.page.clock.install();
  await ana.page.goto('/');
  await expect(ana.page.locator('#online-list')).toContainText('Ana Lima');

  await Promise.all([caio.page.goto('/'), dora.page.goto('/')]);
  await expect(caio.page.locator('#online-list')).toContainText('Ana Lima');
  await expect(dora.page.locator('#online-list')).toHaveText('Entre para ver quem está online agora.');

  await beto.page.goto('/');
  await expect(beto.page.locator('#online-list')).toContainText('Beto');
  await ana.page.clock.fastForward('01:00');
  await expect(ana.page.locator('#online-list')).toContainText('Beto');
  await expect(ana.page.locator('#online-list')).not.toContainText('Caio');
});

test('whoever has gone is not online any more', async ({ playwright, ownServer }) => {
  const server = await ownServer({ PRESENCE_S: '1' });
  const ana = await playwright.request.newContext({ baseURL: server.url });
  const data = { nome: 'Ana', cidade: 'recife-pe', estado: 'pe', email: 'ana@exemplo.com.br', senha: 'segredo123' };
  expect((await ana.post('/api/auth/register', { data })).ok()).toBe(true);
  await ana.post('/api/presence/heartbeat', { data: { city: 'todas' } });
  const online = async (city: string) => (await (await ana.get(`/api/presence/online?city=${city}`)).json()).total;
  expect([await online('recife-pe'), await online('olinda-pe')]).toEqual([1, 0]); // she lives in Recife and looks at the whole country
  await expect.poll(() => online('recife-pe')).toBe(0);
});

test('a column that could not be loaded says so, and not that nobody is there', async ({ someone }) => {
  const { page, context } = await someone('Ana Lima');
  const lists = /\/api\/(presence\/online|destaques|invites\/stats|feed\?limit=50)/;
  await context.route(lists, (route) => route.abort());
  await page.goto('/');
  for (const list of ['#online-list', '#destaques-list', '#suggested-people', '#convite-ranking'])
    await expect(page.locator(list)).toContainText('Não foi possível carregar agora.');
  await context.unroute(lists);
  await page.locator('#destaques-list').getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.locator('#destaques-list')).toHaveText('Ainda não há destaques. Publique algo!');
});
