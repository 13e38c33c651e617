import type { APIRequestContext } from '@playwright/test';
import type { Audiencia, Metricas } from '../../client/admin/audience/records';
import type { RespostaRadar } from '../../client/admin/radar/records';
import { withoutCodes } from '../../common/routes';
import { sourceOf } from '../../server/accounts/arrivals';
import { expect, publish, test } from '../support/fixtures';
import { hire } from '../support/staff';

const read = async <Reply>(request: APIRequestContext, path: string): Promise<Reply> => {
  const reply = await request.get(`/api/admin/${path}`);
  expect(reply.ok(), await reply.text()).toBe(true);
  return reply.json();
};

test('the figures are those of what happened: each page, browser, tab, account and post once', async ({ account, guest, changeTown }) => {
  const [ana, beto] = [await account('Ana'), await account('Beto', { city: 'olinda-pe' })];
  // Beto has come back a week after he joined; a visit of the day before yesterday is no visitor of today.
  await changeTown(`${hire(`id = '${ana.user.sub}'`)}
    UPDATE accounts SET created_at = created_at - 10 * 86400000 WHERE id = '${beto.user.sub}';
    INSERT INTO visits (sid, vid, created_at, path, referrer, device, browser, system)
      SELECT 'old', 'beto', created_at - 2 * 86400000, '/feira', '', 'desktop', 'Firefox', 'Linux' FROM accounts WHERE id = '${ana.user.sub}';`);
  const stranger = await guest({ userAgent: 'Mozilla/5.0 (Linux; Android 15) Chrome/140 Mobile Safari/537.36' });
  const hits = [
    { from: beto, path: '/ingresso/SEGREDO1', vid: 'beto', sid: 'b1' },
    { from: beto, path: '/', vid: 'beto', sid: 'b1' },
    { from: stranger, path: '/', vid: 'guest', sid: 'g1', utm: { utm_source: 'Panfleto', utm_medium: '', utm_campaign: '' } },
  ];
  for (const { from, ...data } of hits) expect((await from.context.request.post('/api/hit', { data })).ok()).toBe(true);
  await ana.context.request.post('/api/me/acquisition', { data: { path: '/', invitedBy: beto.user.sub } });
  await publish(beto, { body: 'Bom dia, Olinda', city: 'olinda-pe' });

  const audience = await read<Audiencia>(ana.context.request, 'analytics?days=7');
  expect(audience.resumo).toMatchObject({ visitas: 4, visitantes: 2, baseDeVisitantes: 2, sessoes: 3, ativos: 1, novos: 1 });
  expect(audience.hoje).toEqual({ views: 3, visitors: 2, signups: 1 });
  expect(audience.serie.map(({ views }) => views)).toEqual([0, 0, 0, 0, 1, 0, 3]);
  expect(audience.paginas).toEqual(expect.arrayContaining([{ nome: '/ingresso', n: 1 }]));
  expect(audience.origens).toEqual(expect.arrayContaining([{ nome: 'panfleto', n: 1 }]));
  expect(audience.cadastros).toMatchObject([{ name: 'Ana', source: 'convite' }]);
  expect(JSON.stringify(audience)).not.toContain('SEGREDO1');

  expect(await read<Metricas>(ana.context.request, 'metrics')).toMatchObject({
    dau: 1,
    postsTotal: 1,
    porCidade: [{ city: 'Olinda', n: 1 }],
    cohortTotal: 1,
    cohortRetidos: 1,
    retencaoD7: 100,
  });
  const radar = await read<RespostaRadar>(ana.context.request, 'radar?city=olinda-pe');
  expect(radar.cidades.map(({ nome }) => nome)).toEqual(['Recife', 'Olinda']);
  expect(radar.radar).toMatchObject({ posts: { ultimas24: 1 }, novos: { ultimas24: 0, dias30: 1 }, radio: { ouvintes: 0 } });
  expect(radar.radar?.posts.porHora.map(({ n }) => n)).toEqual([...Array(23).fill(0), 1]);
});

test('where a visit came from is told in a word, and neither a code is kept nor who talks with whom', () => {
  for (const page of ['/checkin', '/devu-vave', '/grupos']) expect(withoutCodes(`${page}/123456`)).toBe(page);
  expect(withoutCodes('/radio?convite=abc&city=recife-pe')).toBe('/radio');
  expect(withoutCodes('/ingresso?utm_source=cartaz')).toBe('/ingresso?utm_source=cartaz');
  const cases: [campaign: string, referrer: string, source: string][] = [
    ['Cartaz', 'https://www.google.com/', 'cartaz'],
    ['', 'https://l.instagram.com/', 'instagram'],
    ['', 'https://www.jornal.example/recife', 'jornal.example'],
    ['', 'http://localhost:4000/feira', ''],
    ['', 'nonsense', ''],
  ];
  for (const [campaign, referrer, source] of cases) expect(sourceOf(campaign, referrer, 'localhost:4000'), referrer).toBe(source);
});

test.describe('in the demo town', () => {
  test.use({ demo: true });

  test('a period is chosen, its chart tells the numbers of a day when it is touched, and a failure keeps what was shown', async ({
    staff,
  }) => {
    const { page, context } = await staff('suporte', { viewport: { width: 390, height: 844 }, hasTouch: true });
    await page.goto('/admin');
    const panel = page.locator('#panel-audiencia');
    await expect(panel.locator('.column')).toHaveCount(7);
    await panel.getByRole('button', { name: '30 dias' }).click();
    await expect(panel.locator('.column')).toHaveCount(30);
    await panel.locator('.column').nth(20).tap();
    await expect(panel.locator('output')).toHaveText(/^\d\d\/\d\d\/\d{4}: [1-9]\d* acessos · [1-9]\d* pessoas · \d+ cadastros$/);
    await context.route('**/api/admin/analytics*', (route) => route.abort());
    await panel.getByRole('button', { name: '90 dias' }).click();
    await expect(page.getByText('Não foi possível carregar a audiência.')).toBeVisible();
    await expect(panel.getByRole('button', { name: '30 dias' })).toHaveAttribute('aria-pressed', 'true');
    await expect(panel.locator('.column')).toHaveCount(30);
  });

  test('the radar shows one city at a time, and who listens to its radio now', async ({ staff, resident }) => {
    const { page, context } = await staff('suporte');
    const marina = await resident('marina');
    const entered = await marina.context.request.post('/api/radio/sinal', { data: { acao: 'entrar', canal: 'cidade:recife-pe' } });
    expect(entered.ok(), await entered.text()).toBe(true);
    await page.goto('/admin');
    await page.getByRole('tab', { name: 'Radar' }).click();
    const panel = page.locator('#panel-radar');
    await expect(panel).toContainText('Rádio Recife (1)');
    await panel.getByLabel('Cidade').selectOption('Curitiba');
    await expect(panel).toContainText('Ninguém ouvindo nesta cidade agora.');
    await expect(panel.locator('#radar-nota')).toContainText('Curitiba · lido às');
    await context.route('**/api/admin/radar*', (route) => route.abort());
    await panel.getByLabel('Cidade').selectOption('Recife');
    await expect(page.getByText('Não foi possível carregar o radar.')).toBeVisible();
    await expect(panel.getByLabel('Cidade')).toHaveValue('curitiba-pr');
  });
});
