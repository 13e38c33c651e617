import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { APIRequestContext, Page } from '@playwright/test';
import { distancia, esperaBonita, opsHaTempo, telefoneBonito, whatsappHref } from '../../client/admin/desk/format';
import type { Despacho, MotoristasTrazi, Operacao } from '../../client/admin/desk/records';
import { photographPath } from '../../tools/photographs';
import { expect, test } from '../support/fixtures';
import { startPushService } from '../support/push-service';
import { copyTown } from '../support/server';
import { askForRide, atTheWheel, call } from '../trazi/two-sides';

test.use({ demo: true, settings: { DISPATCH_AFTER_S: '1' } });

const read = async <T>(request: APIRequestContext, path: string): Promise<T> => (await request.get(path)).json();
const openTab = async (page: Page, name: string) => {
  await page.goto('/admin');
  await page.getByRole('tab', { name: new RegExp(`^${name}`) }).click();
};

const JORGE = 'Jorge Cavalcanti';

test('a ride that nobody takes is given to a driver on the phone: both screens change, and a second press changes nothing', async ({
  resident,
  staff,
}) => {
  const [marina, jorge, admin] = [await resident('marina'), await resident('motorista'), await staff('admin')];
  const { code } = await askForRide(marina.page.request);
  await marina.page.goto('/corrida');
  await jorge.page.goto('/motorista');
  await openTab(admin.page, 'Trazi');
  const ride = admin.page.getByRole('article', { name: `Corrida #${code}` });
  await expect(async () => {
    await admin.page.getByRole('button', { name: 'Atualizar agora' }).first().click();
    await expect(ride).toContainText('Cliente: Marina Albuquerque', { timeout: 1000 });
  }).toPass();

  const row = ride.getByRole('row').filter({ hasText: JORGE });
  await expect(row).toContainText('offline');
  await expect(row.getByRole('link', { name: 'WhatsApp' })).toHaveAttribute('href', /^https:\/\/wa\.me\/5581\d{9}$/);
  await expect(
    ride.getByRole('row').filter({ hasText: 'Patrícia Melo' }).getByRole('button', { name: 'Atribuir' }),
    'on a motorbike',
  ).toBeDisabled();
  await row.getByRole('button', { name: 'Atribuir' }).click();
  await admin.page.getByRole('dialog').getByRole('button', { name: 'Atribuir' }).click();
  await expect(admin.page.getByText(`Corrida #${code} atribuída a ${JORGE}.`)).toBeVisible();
  await expect(ride).toBeHidden();
  await expect(marina.page.locator('#ride-tracking-panel')).toContainText(JORGE);
  await expect(jorge.page.getByText('Rua das Flores, 9').first()).toBeVisible();

  const notices = async (who: typeof jorge) =>
    (await read<{ notifications: { kind: string }[] }>(who.page.request, '/api/notifications')).notifications.filter(
      ({ kind }) => kind === 'ride',
    ).length;
  const before = [await notices(jorge), await notices(marina)];
  const assign = (sub: string) => admin.page.request.post(`/api/trazi/ops/rides/${code}/assign`, { data: { sub } });
  expect((await assign(jorge.user.sub)).status()).toBe(200);
  expect([await notices(jorge), await notices(marina)], 'nobody is told twice').toEqual(before);
  const zeca = await resident('zeca');
  expect((await assign(zeca.user.sub)).status(), 'to somebody else').toBe(409);
});

test('a category keeps a driver from other rides, and only the verified are listed for the desk', async ({ resident, staff }) => {
  const [marina, jorge, admin] = [await resident('marina'), await resident('motorista'), await staff('admin')];
  const { page } = admin;
  const ride = await askForRide(marina.page.request);
  const driver = atTheWheel(jorge.page.request, ride);
  await openTab(page, 'Trazi');
  await page.getByLabel(`Categoria de ${JORGE}`).selectOption('Moto');
  await expect(page.getByText('Categoria: Moto.')).toBeVisible();
  const listed = async () => {
    const { corridas } = await read<Despacho>(page.request, '/api/trazi/ops/despacho');
    return corridas.find(({ code }) => code === ride.code)?.motoristas.find(({ sub }) => sub === jorge.user.sub);
  };
  await expect.poll(listed).toMatchObject({ compativel: false });
  const assign = () => page.request.post(`/api/trazi/ops/rides/${ride.code}/assign`, { data: { sub: jorge.user.sub } });
  expect((await assign()).status()).toBe(409);

  const row = page.locator('#trazi-motoristas').getByRole('row').filter({ hasText: JORGE });
  await row.getByRole('button', { name: 'Remover verificação' }).click();
  await expect(row).toContainText('em análise');
  expect(await listed()).toBeUndefined();
  expect((await assign()).status(), 'by a call of one’s own').toBe(409);

  await page.getByLabel(`Categoria de ${JORGE}`).selectOption('');
  await expect(page.getByText('Motorista liberado para todas as modalidades.')).toBeVisible();
  await driver.accept();
  await driver.arrive();
  await driver.start();
  const earned = async () => {
    const { motoristas } = await read<MotoristasTrazi>(page.request, '/api/admin/trazi/motoristas');
    return motoristas.find(({ sub }) => sub === jorge.user.sub)?.corridas ?? 0;
  };
  const rides = await earned();
  await driver.finish();
  expect(await earned()).toBe(rides + 1);
});

test('whoever gives up twelve rides in a row drives for nobody until the desk lets them', async ({ resident, staff }) => {
  const [marina, jorge, admin] = [await resident('marina'), await resident('motorista'), await staff('admin')];
  const assign = async (code: string) =>
    (await admin.page.request.post(`/api/trazi/ops/rides/${code}/assign`, { data: { sub: jorge.user.sub } })).status();
  for (let cancelled = 0; cancelled < 12; cancelled++) {
    const { code } = await askForRide(marina.page.request);
    expect(await assign(code)).toBe(200);
    await call(jorge.page.request, `rides/${code}/cancel`);
  }
  const { code } = await askForRide(marina.page.request);
  expect(await assign(code)).toBe(409);
  expect((await jorge.page.request.post(`/api/trazi/rides/${code}/accept`, { data: {} })).status(), 'an offer from before').toBe(403);
  const waiting = async () =>
    (await read<Despacho>(admin.page.request, '/api/trazi/ops/despacho')).corridas.find((ride) => ride.code === code);
  await expect.poll(waiting, 'others can still be called').toMatchObject({ motoristas: expect.arrayContaining([expect.anything()]) });
  expect((await waiting())?.motoristas.map(({ nome }) => nome)).not.toContain(JORGE);

  const { page } = admin;
  await openTab(page, 'Trazi');
  const barred = page.getByRole('article', { name: `Bloqueio de ${JORGE}` });
  await expect(barred).toContainText('12 pontos por cancelamentos e faltas');
  await barred.getByRole('button', { name: 'Liberar' }).click();
  await expect(page.getByText(`${JORGE} já pode dirigir.`)).toBeVisible();
  expect(await assign(code)).toBe(200);
});

test('a registration is decided on, and its partner reads the reason and what the central writes', async ({ resident, staff }) => {
  const [yumi, { page }] = [await resident('yumi'), await staff('admin')];
  await openTab(page, 'Trazi');
  const row = page.getByRole('article').filter({ hasText: 'Yumi Sato' });
  const buttons = () => row.getByRole('button').allTextContents();
  await expect(row).toContainText('Pendente');
  const tab = page.getByRole('tab', { name: /^Trazi/ });
  await expect(tab, 'how many wait').toHaveText('Trazi(3)');
  expect(await buttons()).toEqual(['Iniciar análise', 'Liberar painel', 'Pedir documento', 'Negar', 'Devu Vave']);

  await row.getByRole('button', { name: 'Negar' }).click();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(row, 'a dismissed question decides nothing').toContainText('Pendente');
  await row.getByRole('button', { name: 'Pedir documento' }).click();
  await page.getByRole('dialog').getByRole('textbox').fill('Falta a foto da CNH');
  await page.getByRole('dialog').getByRole('button', { name: 'Solicitar' }).click();
  await expect(row).toContainText('Documento pendente');
  await expect(tab).toHaveText('Trazi(2)');
  expect(await buttons()).toEqual(['Liberar painel', 'Negar', 'Devu Vave']);
  await yumi.page.goto('/motorista');
  await expect(yumi.page.getByText('Falta a foto da CNH')).toBeVisible();

  await row.getByRole('button', { name: 'Devu Vave' }).click();
  const field = page.locator('#trazi-papo-input');
  await field.fill('Pode mandar por aqui mesmo.');
  await field.press('Enter');
  await expect(page.locator('#trazi-papo-msgs')).toContainText('Voralê · Central');
  await expect(field).toHaveValue('');
  const { convId } = await read<{ convId: number }>(yumi.page.request, '/api/trazi/partner/papo');
  await yumi.page.goto(`/devu-vave/${convId}`);
  await expect(yumi.page.getByText('Pode mandar por aqui mesmo.').first()).toBeVisible();

  // A colleague releases her meanwhile. Her papers are another question.
  const { parceiros } = await read<{ parceiros: { nome: string; code: string }[] }>(page.request, '/api/trazi/partners');
  const code = parceiros.find(({ nome }) => nome === 'Yumi Sato')?.code;
  expect((await page.request.post(`/api/trazi/partners/${code}/revisao`, { data: { acao: 'aprovar' } })).status()).toBe(200);
  await row.getByRole('button', { name: 'Liberar painel' }).click();
  await expect(page.getByText('Este cadastro mudou enquanto a fila estava aberta.')).toBeVisible();
  await page.getByText(/^Já decididos/).click();
  await expect(row).toContainText('Liberado');
  const driver = page.locator('#trazi-motoristas').getByRole('row').filter({ hasText: 'Yumi Sato' });
  await driver.getByRole('button', { name: 'Verificar' }).click();
  await expect(driver).toContainText('verificado');
});

test('the document that a partner sends opens at the desk, once', async ({ resident, staff }) => {
  const [{ context }, { page }] = [await resident('yumi'), await staff('admin')];
  const { convId } = await read<{ convId: number }>(context.request, '/api/trazi/partner/papo');
  const image = { name: 'cnh.png', mimeType: 'image/png', buffer: readFileSync(photographPath('astronaut.png')) };
  const stored = await context.request.post('/api/upload', { multipart: { target: 'dm', image } });
  const data = { kind: 'image', mediaKey: (await stored.json()).key, mediaName: 'cnh.png' };
  const { id } = await (await context.request.post(`/api/conversations/${convId}/messages`, { data })).json();

  await openTab(page, 'Trazi');
  const row = page.getByRole('article').filter({ hasText: 'Yumi Sato' });
  const open = page.getByRole('button', { name: 'Abrir uma vez' });
  const code = (await row.getAttribute('aria-label'))?.split(' ')[1];
  const other = (
    await page
      .getByRole('article', { name: /^Cadastro/ })
      .filter({ hasText: 'Dona Edite' })
      .getAttribute('aria-label')
  )?.split(' ')[1];
  const fetchAs = async (code = '') => (await page.request.get(`/api/trazi/partners/${code}/papo/${id}`)).status();
  expect(await fetchAs(other), 'in somebody else’s conversation').toBe(404);
  await row.getByRole('button', { name: 'Devu Vave' }).click();
  await open.click();
  const photo = page.getByRole('dialog').getByRole('img', { name: 'cnh.png' });
  await expect.poll(() => photo.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(100);
  const saving = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Salvar arquivo' }).click();
  expect((await saving).suggestedFilename()).toBe('cnh.png');
  await page.keyboard.press('Escape');
  await expect(open).toHaveCount(0);
  await expect.poll(() => fetchAs(code)).toBe(410);
});

test('whoever is suspended is written to by nobody, and the staff read so', async ({ resident, staff }) => {
  const [yumi, { page }] = [await resident('yumi'), await staff('admin')];
  await openTab(page, 'Trazi');
  const row = page.getByRole('article').filter({ hasText: 'Yumi Sato' });
  await row.getByRole('button', { name: 'Devu Vave' }).click();
  expect((await page.request.post(`/api/admin/users/${yumi.user.sub}/block`, { data: {} })).ok()).toBe(true);
  const field = page.locator('#trazi-papo-input');
  await field.fill('Bom dia, Yumi.');
  await field.press('Enter');
  await expect(page.getByText(/^A conta de Yumi Sato está bloqueada/)).toBeVisible();
  await expect(field).toHaveValue('Bom dia, Yumi.');
});

test('a list that could not be read is not called up to date', async ({ staff }) => {
  const { page, context } = await staff('admin');
  await openTab(page, 'Trazi');
  const queue = page.locator('#trazi-fila');
  await expect(queue).toContainText('Yumi Sato');
  await context.route('**/api/trazi/partners', (route) => route.fulfill({ status: 500, json: { error: 'Algo deu errado.' } }));
  const refresh = page.getByRole('button', { name: 'Atualizar', exact: true });
  await refresh.click();
  await expect(queue).toHaveText('Algo deu errado.');
  await expect(refresh).toBeEnabled();
  await expect(page.getByText('Dados atualizados.')).toHaveCount(0);
});

test('pushes are counted by what became of them', async ({ staff }) => {
  const { page } = await staff('admin');
  const service = await startPushService();
  const figures = async () => (await read<Operacao>(page.request, '/api/admin/trazi/operacao')).push;
  const tryPush = () => page.request.post('/api/push/test', { data: { tipo: 'papo' } });
  const before = await figures();
  await tryPush();
  await page.request.post('/api/push/subscribe', { data: { subscription: service.subscription } });
  await tryPush();
  service.stop();
  await tryPush();
  await expect
    .poll(figures)
    .toMatchObject({ semInscricao: before.semInscricao + 1, enviados: before.enviados + 1, falhas: before.falhas + 1, configurado: true });
  expect((await figures()).ultimoErro?.erro).toBeTruthy();
});

test('a ride without a sign alerts the outside channel once, also across a restart', async ({ ownServer }, info) => {
  const received: { titulo: string; nivel: string }[] = [];
  const hook = createServer(async (request, reply) => {
    let body = '';
    for await (const part of request) body += part;
    received.push(JSON.parse(body));
    reply.end();
  }).listen(0, '127.0.0.1');
  await once(hook, 'listening');
  const folder = info.outputPath('alerts');
  copyTown('demo', folder);
  const start = () =>
    ownServer({ DATA_DIR: folder, DEMO: '1', VORALE_ALERTA_WEBHOOK: `http://127.0.0.1:${(hook.address() as AddressInfo).port}/` });
  const first = await start();
  await expect
    .poll(() => received)
    .toMatchObject([{ nivel: 'critico', titulo: expect.stringMatching(/^Corrida #\w{6} sem atualização$/) }]);
  const operationOf = async ({ url }: { url: string }): Promise<Operacao> => {
    const entry = await fetch(`${url}/api/admin/login`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ login: 'suporte', senha: 'vorale123', codigo: '' }),
    });
    const cookie = entry.headers
      .getSetCookie()
      .map((one) => one.split(';')[0])
      .join('; ');
    return (await fetch(`${url}/api/admin/trazi/operacao`, { headers: { cookie } })).json();
  };
  await expect.poll(async () => (await operationOf(first)).alertas).toMatchObject([{ avisos: 1 }]);
  await first.stop();

  const operation = await operationOf(await start());
  expect(operation).toMatchObject({ alertas: [{ avisos: 1 }], telegram: { pronto: true, canais: ['Webhook'] } });
  expect(operation.funil.total.cadastros).toBeGreaterThan(operation.funil.total.primeira);
  expect(operation.funil.total.primeira).toBeGreaterThan(0);
  expect(received).toHaveLength(1);
  hook.close();
});

test('phone numbers, waits and distances as the desk reads them', () => {
  const now = 1e12;
  const minutesAgo = (minutes: number) => opsHaTempo(now - minutes * 60_000, now);
  const cases: [string, string][] = [
    [telefoneBonito('81 9 8888-7777'), '(81) 98888-7777'],
    [telefoneBonito('8133334444'), '(81) 3333-4444'],
    [telefoneBonito('33334444'), '33334444'],
    [telefoneBonito(''), 'sem contato'],
    [whatsappHref('81 9 8888-7777'), 'https://wa.me/5581988887777'],
    [whatsappHref('+55 81 98888-7777'), 'https://wa.me/5581988887777'],
    [whatsappHref('33334444'), ''],
    [esperaBonita(59.6), '1:00'],
    [esperaBonita(3600), '60:00'],
    [esperaBonita(-3), '0:00'],
    [distancia(0.35), '350 m'],
    [distancia(1.26), '1.3 km'],
    [distancia(null), '—'],
    [minutesAgo(0.5), 'agora'],
    [minutesAgo(59), 'há 59 min'],
    [minutesAgo(125), 'há 2h05'],
  ];
  for (const [shown, expected] of cases) expect.soft(shown).toBe(expected);
});
