import type { Locator, Page, Route } from '@playwright/test';
import { parsePix } from 'pix-utils';
import type { CadastroTrazi } from '../../client/admin/desk/records';
import type { TraziMotorista, TraziRide } from '../../client/trazi/records';
import { formatBrazilianDay, startOfBrazilianWeek } from '../../common/dates';
import { formatCents } from '../../common/money';
import { DAY_MS, WEEK_MS } from '../../common/time';
import { type Account, expect, signIn, test } from '../support/fixtures';
import { readPdf } from '../support/pdf';
import { countSounds } from '../support/sound';
import { askForRide, call, HERE } from './two-sides';

const AT_THE_WHEEL = {
  viewport: { width: 390, height: 844 },
  permissions: ['geolocation'],
  geolocation: { latitude: HERE.lat, longitude: HERE.lng },
};
test.use({ demo: true });

const chip = (page: Page) => page.locator('#mot-chip');
const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const toast = (page: Page) => page.locator('.toast');

async function read<T>({ context }: Account, path: string): Promise<T> {
  const reply = await context.request.get(`/api/trazi/${path}`);
  expect(reply.ok(), await reply.text()).toBe(true);
  return reply.json();
}

const track = async (passenger: Account, code: string) => (await read<{ ride: TraziRide }>(passenger, `rides/${code}/track`)).ride;

/** Makes every refresh bring something new, and waits for `count` of them. */
async function refreshes(page: Page, count: number) {
  let seen = 0;
  await page.route('**/api/trazi/driver/panel', async (route) => {
    const reply = await route.fetch();
    const panel: TraziMotorista = await reply.json();
    seen++;
    for (const ride of panel.disponiveis ?? []) ride.etaSeconds += 60 * seen;
    if (panel.carteira) panel.carteira.resumo.brutoCents += seen;
    if (panel.fundador?.totais) panel.fundador.totais.totalCents += seen;
    await route.fulfill({ response: reply, json: panel });
  });
  await expect.poll(() => seen).toBeGreaterThanOrEqual(count);
  await page.unroute('**/api/trazi/driver/panel');
}

test('the first ride rings once, is driven to its end, and is the same money for everybody', async ({ resident }) => {
  const [{ page, ...driver }, marina] = [await resident('motorista', AT_THE_WHEEL), await resident('marina')];
  await countSounds({ page, context: driver.context });
  await page.goto('/motorista');
  await page.getByRole('button', { name: 'Ficar online' }).click();
  await expect(toast(page), 'a browser without notices is no reason to stay at home').toHaveText(/^Você está online/);
  await expect(chip(page)).toHaveText('Online');

  await tab(page, 'Dinheiro').click();
  const { code, pin } = await askForRide(marina.context.request);
  await tab(page, 'Corridas 1').click();
  const accept = page.getByRole('button', { name: 'Aceitar' });
  await expect(accept).toBeVisible();
  await expect.poll(() => page.evaluate(() => window.sounds)).toBe(1);
  // The list is drawn anew while the finger is down.
  await accept.hover();
  await page.mouse.down();
  await refreshes(page, 2);
  await page.mouse.up();
  await page.getByRole('button', { name: 'Cheguei ao local' }).click();
  const standing = page.waitForRequest('**/driver/ping');
  expect(await page.evaluate(() => window.sounds), 'the same ride does not ring again').toBe(1);

  const start = page.locator('#mot-acao').filter({ hasText: 'Iniciar viagem' });
  await start.click();
  const sheet = page.getByRole('dialog', { name: 'Código de embarque' });
  const digits = sheet.getByLabel('Código de 4 dígitos');
  await digits.fill(pin === '0000' ? '0001' : '0000');
  await digits.press('Enter');
  await expect(sheet.getByRole('alert')).toHaveText(/^Código incorreto/);
  await expect(digits).toHaveValue('');
  await page.keyboard.press('Escape');
  await start.click();
  await digits.pressSequentially(`${pin.slice(0, 2)}a-${pin.slice(2)}9`);
  await expect(digits).toHaveValue(pin);
  await digits.press('Enter');
  await standing; // of a car that does not move, or the passenger would take its place for an old one
  await page.getByRole('button', { name: 'Finalizar viagem' }).click();
  await expect(page.getByText('Nenhuma corrida esperando agora.')).toBeVisible();

  const paid = (await track(marina, code)).pagamento?.amount ?? 0;
  const amount = paid.toFixed(2).replace('.', ',');
  const due = page.getByText(/^O passageiro paga/);
  await expect(due, 'while she is still in the car').toContainText(amount);
  await tab(page, 'Dinheiro').click();
  const row = page.locator('.payments li').filter({ hasText: code });
  await expect(row).toContainText(amount);
  await call(marina.context.request, `rides/${code}/payment`, { acao: 'paguei' });
  await expect(row).toContainText('cliente diz que pagou · confirme');
  await row.getByRole('button', { name: 'Recebi' }).click();
  await expect(row).toContainText('recebido');
  await expect(due).toHaveCount(0);
  expect((await track(marina, code)).pagamento?.status).toBe('conferido');

  const statement = await driver.context.request.get((await page.getByRole('link', { name: 'Extrato PDF' }).getAttribute('href')) ?? '');
  const text = await readPdf(await statement.body());
  expect(text).toMatch(new RegExp(`${code}.*R\\$\\s${amount}`, 's'));
  const { resumo } = (await read<TraziMotorista>(driver, 'driver/panel')).carteira ?? {};
  for (const cents of [resumo?.brutoCents ?? 0, resumo?.recebidoCents ?? 0])
    expect(text).toContain((cents / 100).toFixed(2).replace('.', ','));
});

test('a driver learns of the accepted ride: from the panel if no answer comes, elsewhere if it comes late', async ({ resident }) => {
  const [{ page }, marina, caio] = [await resident('motorista', AT_THE_WHEEL), await resident('marina'), await resident('caio')];
  await page.goto('/motorista');
  await page.getByRole('button', { name: 'Ficar online' }).click();
  await expect(chip(page)).toHaveText('Online');
  await askForRide(marina.context.request);
  let lost = 0;
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await route.abort();
    lost++;
  };
  await page.route('**/accept', loseAnswer);
  await page.getByRole('button', { name: 'Aceitar' }).click();
  await expect.poll(() => lost).toBe(2);
  await page.getByRole('button', { name: 'Cancelar', exact: true }).click();
  await page.getByRole('button', { name: 'Cancelar a corrida' }).click();

  await expect(page.getByText('Nenhuma corrida esperando agora.')).toBeVisible();
  await expect(toast(page), 'the ride on screen says enough').not.toContainText('não sabemos se deu certo');

  await page.unroute('**/accept');
  let answer = () => {};
  const late = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/accept', async (route) => {
    await late;
    await route.continue();
  });
  await askForRide(caio.context.request);
  await page.getByRole('button', { name: 'Aceitar' }).click();
  await page.getByRole('link', { name: 'Rede social' }).click();
  answer();
  const news = page.locator('.toast').filter({ hasText: 'Você aceitou a corrida' });
  await news.getByRole('link', { name: 'Abrir' }).click();
  await expect(page.getByRole('button', { name: 'Cheguei ao local' })).toBeVisible();
  await expect(news).toBeHidden();
});

test('a refresh leaves alone what somebody writes, has opened, picked or moved', async ({ resident }) => {
  const { page } = await resident('motorista', AT_THE_WHEEL);
  const located = page.waitForRequest('**/driver/ping');
  await page.goto('/motorista');
  await located; // from then on the map is the driver's
  const car = page.locator('.trazi-vehicle');
  await page.locator('#mot-map').hover();
  await page.mouse.down();
  await page.mouse.move(120, 330, { steps: 5 });
  await page.mouse.up();
  await (await car.elementHandle())?.waitForElementState('stable'); // the map glides on for a moment
  const moved = await car.boundingBox();
  await tab(page, 'Dinheiro').click();
  await page.getByText('Semanas anteriores').click();
  await page.getByText('Chave Pix: mot').click();
  const key = page.getByLabel('Chave Pix', { exact: true });
  await key.fill('motorista+novo');
  await refreshes(page, 2);
  await expect(key).toBeFocused();
  await key.blur();
  await refreshes(page, 2);
  await expect(key).toHaveValue('motorista+novo');
  await expect(page.locator('[data-fold=semanas] li').first()).toBeVisible();

  const weeks = page.getByLabel('Semana', { exact: true });
  const last = (await weeks.locator('option').nth(1).getAttribute('value')) ?? '';
  await weeks.selectOption(last);
  const statement = page.getByRole('link', { name: 'Extrato PDF' });
  await expect(statement).toHaveAttribute('href', new RegExp(`${last}$`));
  await refreshes(page, 2);
  await expect(weeks).toHaveValue(last);
  await page.route('**/driver/wallet*', (route) => route.abort());
  await weeks.selectOption({ index: 0 });
  await expect(toast(page)).toHaveText('Sem conexão. Não foi possível abrir essa semana.');
  await expect(weeks, 'the figures are still those of last week').toHaveValue(last);
  await tab(page, 'Corridas').click();
  expect(await car.boundingBox()).toEqual(moved);
});

test('passengers pay to the key that the driver saved last', async ({ resident, changeTown }) => {
  const [{ page }, marina] = [await resident('motorista', AT_THE_WHEEL), await resident('marina')];
  await page.goto('/motorista');
  await tab(page, 'Dinheiro').click();
  await page.getByText('Chave Pix: mot').click();
  const key = page.getByLabel('Chave Pix', { exact: true });
  await key.fill('1234');
  await key.press('Enter');
  await expect(toast(page)).toHaveText('Informe uma chave Pix válida.');
  await key.fill('de-outra-pessoa@exemplo.com.br');
  await page.route('**/driver/pix', (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await key.press('Enter');
  await expect(toast(page)).toContainText('Sem conexão');
  await key.fill('motorista@vorale.example');
  await key.blur();
  await refreshes(page, 2);
  await expect(key, 'typed back after a lost answer').toHaveValue('motorista@vorale.example');
  await key.fill('(81) 99999-0000');
  await key.press('Enter');
  await expect(toast(page)).toHaveText(/^Chave Pix salva/);
  await expect(page.getByRole('button', { name: 'Salvar chave' })).toBeEnabled();
  await expect(page.getByText('Chave Pix: +55•••000')).toBeVisible();
  const bell = await (await page.request.get('/api/notifications')).json();
  expect(bell.notifications[0].text, 'also to a driver whose page somebody else has found open').toContain('Sua chave Pix mudou');

  const { code } = await askForRide(marina.context.request);
  await changeTown(`UPDATE rides SET status = 'concluida', ended_at = 1, driver_sub = (SELECT id FROM accounts WHERE username = 'motorista')
    WHERE code = '${code}'`);
  const { copiaECola = '' } = (await track(marina, code)).pagamento?.pix ?? {};
  expect(parsePix(copiaECola)).toMatchObject({ pixKey: '+5581999990000', merchantName: 'Jorge Cavalcanti' });
});

test('somebody becomes a driver by an invitation, and one of the first', async ({ guest, someone, resident, staff }) => {
  const { page } = await guest(AT_THE_WHEEL);
  const bia = await someone('Bia Rocha');
  await page.goto('/motorista?convite=%20jorge1');
  await expect(page.getByText('Entre na sua conta para abrir seu painel ou se cadastrar como motorista.')).toBeVisible();
  await page.locator('#mc-entrar').click();
  await signIn(page, bia.user.email, 'segredo123');
  await expect(page.getByText('Convite do motorista JORGE1 aplicado.')).toBeVisible();

  await expect(page.getByLabel('Nome completo')).toHaveValue('Bia Rocha');
  await page.getByLabel('Nome completo').fill('Beatriz Rocha');
  await page.getByLabel('WhatsApp').fill('81 90000-0000');
  await page.getByRole('textbox', { name: 'Cidade' }).fill('Recife');
  const plate = page.getByLabel('Placa');
  const send = page.getByRole('button', { name: 'Enviar cadastro' });
  for (const wrong of ['AB12345', 'ABCD123', '']) {
    await plate.fill(wrong);
    await send.click();
    await expect(page.locator('#mc-msg')).toHaveText(/^Placa inválida/);
  }
  await plate.fill('abc-1d23');
  await send.click();
  await expect(page.locator('#mc-msg')).toHaveText(/^Cadastro \w+ enviado/);
  await expect(chip(page)).toHaveText('Em análise');
  await expect(page.getByRole('button', { name: 'Aguardando liberação' })).toBeDisabled();
  await tab(page, 'Dinheiro').click();
  await page.getByRole('button', { name: 'Entrar no zidove rodazoza' }).click();
  await expect(page.getByText('Falta a central conferir seus dados')).toBeVisible();

  const admin = await staff('admin');
  const { parceiros } = await read<{ parceiros: CadastroTrazi[] }>(admin, 'partners');
  const { code, conta } = parceiros.find(({ nome }) => nome === 'Beatriz Rocha') as CadastroTrazi;
  expect(conta, 'what passengers will see').toMatchObject({ nome: 'Bia Rocha', carro: 'ABC1D23' });
  await call(admin.context.request, `partners/${code}/revisao`, { acao: 'aprovar' });
  await expect(page.getByText(/^Piso garantido até/)).toBeVisible();
  const { convites } = (await read<TraziMotorista>(await resident('motorista'), 'driver/panel')).fundador ?? {};
  expect(convites?.metas.map(({ atual }) => atual)).toEqual([2, 2, 2]);

  await page.getByRole('button', { name: 'Sair do piloto' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Sair do piloto' }).click();
  await expect(page.getByText('Seu período no piloto terminou')).toBeVisible();
  await page.getByRole('button', { name: 'Ficar online' }).click();
  await expect(toast(page)).toHaveText(/ative sua assinatura do Rove Divi/);
  await expect(page).toHaveURL(/\/selo$/);
});

test('the floor is paid for trips that lasted, some a week with one passenger, and places go to released drivers alone', async ({
  resident,
  changeTown,
}) => {
  const driver = await resident('motorista');
  const founder = async () => (await read<TraziMotorista>(driver, 'driver/panel')).fundador;
  const drive = (passenger: string, count: number, seconds: number) => `
    INSERT INTO rides (code, client_sub, driver_sub, status, vehicle, "from", "to", origin_lat, origin_lng, destination_lat, destination_lng,
        city, price_cents, distance_km, duration_s, pin, created_at, accepted_at, ended_at)
      SELECT hex(randomblob(4)), (SELECT id FROM accounts WHERE username = '${passenger}'), '${driver.user.sub}', 'concluida', 'carro', '', '',
        1, 1, 1, 1, 'recife-pe', 700, 1, 300, '', 1, ${Date.now()} - ${seconds * 1000}, ${Date.now()} FROM json_each('${JSON.stringify(Array(count).fill(0))}');`;
  const floor = async () => (await founder())?.semanas?.find(({ fechada }) => !fechada)?.pisoCents ?? 0;
  const before = await floor();
  await changeTown(drive('loja', 30, 2));
  expect(await floor(), 'thirty rides of two seconds').toBe(before);
  await changeTown(drive('loja', 6, 300) + drive('admin', 1, 300));
  expect(await floor()).toBe(before + 5 * 500);

  await changeTown(`INSERT INTO founder_payments (account_sub, week, paid_at)
    VALUES ('${driver.user.sub}', ${startOfBrazilianWeek(Date.now())}, ${Date.now()});
    UPDATE drivers SET pix_key = '81999990048' WHERE account_sub = '${driver.user.sub}'`);
  const pdf = await (await driver.context.request.get('/api/trazi/driver/extrato.pdf')).body();
  expect(await readPdf(pdf), 'once it was paid').toMatch(
    new RegExp(`Piso do piloto, pago em \\S+\\s+${formatCents(before + 5 * 500).replace(/\D+/, 'R\\$ ')}`),
  );

  const places = (await founder())?.programa.restantes;
  await changeTown(`INSERT INTO founders (account_sub, status, code, created_at)
    SELECT id, 'pendente', 'F' || rowid, 1 FROM accounts WHERE id NOT IN (SELECT account_sub FROM registrations) LIMIT 20`);
  expect((await founder())?.programa.restantes, 'twenty who only ask').toBe(places);
  const { notifications } = await (await driver.context.request.get('/api/notifications')).json();
  const told = notifications.filter(({ text }: { text: string }) => text.includes('sua chave Pix pode ser CPF ou celular'));
  expect(told, 'of a key to which nobody can pay, once').toHaveLength(1);
});

test('a week begins on Monday at midnight in Brazil', () => {
  const monday = Date.parse('2026-12-21T00:00:00-03:00');
  for (const moment of [monday, monday + 3 * DAY_MS, monday + WEEK_MS - 1]) expect(startOfBrazilianWeek(moment)).toBe(monday);
  expect(startOfBrazilianWeek(monday - 1)).toBe(monday - WEEK_MS);
  expect([monday, monday + WEEK_MS - 1].map(formatBrazilianDay)).toEqual(['21/12', '27/12']);
});

test('a panel whose account was signed out elsewhere says so, and no longer that somebody is at work', async ({ resident, changeTown }) => {
  const panels: [Page, Locator][] = [];
  for (const [handle, address, state] of [
    ['loja', '/parceiro', 'Ativo'],
    ['entregador', '/parceiro', 'Disponível'],
    ['motorista', '/motorista', 'Offline'],
  ] as const) {
    const { page } = await resident(handle);
    await page.goto(address);
    const chip = page.getByRole('status').filter({ hasText: state });
    await expect(chip).toBeVisible();
    panels.push([page, chip]);
  }
  await changeTown('DELETE FROM sessions');
  for (const [page, chip] of panels) {
    await page.evaluate(() => dispatchEvent(new Event('online'))); // reads at once
    await expect(page.locator('main').getByRole('link', { name: 'Entrar' })).toBeVisible();
    await expect(chip).toBeHidden();
    await expect(page.getByText('Você saiu da sua conta neste aparelho.')).toBeVisible();
  }
});
