import { tkLerPayload } from '../../../client/local/tickets/door/payload';
import { tkResultadoDaLeitura } from '../../../client/local/tickets/door/result';
import type { DoorScan, DoorWorker } from '../../../client/local/tickets/records';
import { HOUR_MS, MINUTE_MS } from '../../../common/time';
import { tokenAt } from '../../../server/local/tickets/code';
import { expect, test, type Visitor, workerReady } from '../../support/fixtures';
import { organise } from './steps';

/** What a door sends for one reading; gives the status and the answer. */
async function redeem({ context }: Pick<Visitor, 'context'>, code: string, reading: object) {
  const data = { scanId: crypto.randomUUID(), scanAt: Date.now(), ...reading };
  const reply = await context.request.post(`/api/tickets/${code}/redeem`, { data });
  return { status: reply.status(), ...(await reply.json()) };
}

test('what a code says, and what the door shows for each answer', () => {
  const rotating = 'VT1:AB12CD34:14893:a_b-C9';
  for (const [text, payload] of [
    [` ${rotating}\n`, { code: 'AB12CD34', w: 14893, sig: 'a_b-C9' }],
    [' ab12 cd34 ', { code: 'AB12CD34' }],
    [rotating.replace('VT1', 'vt1'), { code: 'VT1:AB12CD34:14893:A_B-C9' }],
    [`${rotating}:x`, { code: 'VT1:AB12CD34:14893:A_B-C9:X' }],
    [' \n', { code: '' }],
  ] as const)
    expect(tkLerPayload(text), text).toEqual(payload);

  const buyer = { buyer_name: 'Beto', tier: 'VIP', code: 'AB12CD34' };
  for (const [status, data, ...shown] of [
    [200, { ok: true, ...buyer }, 'ok', 'Entrada liberada', 'Beto · VIP'],
    [200, { ok: true, code: 'AB12CD34', total_entradas: 3, entradas_restantes: 1 }, 'ok', 'Entrada liberada', 'AB12CD34 · 2 de 3 lugares'],
    [200, { ok: true, ...buyer, replay: true }, 'ok', 'Entrada liberada', 'Beto · VIP · reenvio da fila'],
    [200, {}, 'off', 'Não foi possível validar', ''],
    [400, { janela: 'cedo', error: 'Abre às 19h.' }, 'dup', 'Ainda não abriu', 'Abre às 19h.'],
    [400, { janela: 'tarde', ...buyer }, 'dup', 'Horário encerrado', 'Beto · VIP'],
    [400, {}, 'dup', 'Fora da janela de entrada', ''],
    [403, {}, 'off', 'Sem autorização', ''],
    [404, { code: 'AB12CD34' }, 'off', 'Código não encontrado', 'AB12CD34'],
    [409, buyer, 'dup', 'Já utilizado', 'Beto · VIP'],
    [410, { error: 'Evento cancelado', ...buyer }, 'off', 'Evento cancelado', 'Beto · VIP'],
    [429, {}, 'dup', 'Muitas leituras seguidas', 'Aguarde alguns segundos.'],
    [0, {}, 'fila', 'Sem rede — guardado no aparelho', 'Sobe sozinho quando a internet voltar.'],
  ] as const)
    expect(Object.values(tkResultadoDaLeitura(status, data)), `${status} ${JSON.stringify(data)}`).toEqual(shown);
});

test('twenty doors that read one ticket at the same moment let one person in; a repeated reading counts once', async ({
  account,
  guest,
}) => {
  const event = await organise(await account('Ana'));
  const { doorKey } = event;
  const [code, family] = (await event.issue({ count: 2, seats: 1 })) as [string, string];
  const door = await guest();
  const answers = await Promise.all(Array.from({ length: 20 }, () => redeem(door, code, { doorKey })));
  expect(answers.map(({ status }) => status).sort()).toEqual([200, ...Array(19).fill(409)]);

  const reading = { doorKey, scanId: 'one' };
  expect(await redeem(door, family, reading)).toMatchObject({ status: 200, replay: false });
  expect(await redeem(door, family, reading)).toMatchObject({ status: 200, replay: true, entradas_restantes: 0 });
  expect(await event.numbers()).toMatchObject({ entradas: 2, tentativas_duplicadas: 19 });
});

test('a reading is judged by its own time: the rotating code, the hours of entry', async ({ account, changeTown }) => {
  const ana = await account('Ana');
  const opened = Date.now() - 2 * HOUR_MS;
  const event = await organise(ana, { ticketRotating: true, ticketFrom: opened });
  const [code, other] = (await event.issue({ count: 2 })) as [string, string];
  await changeTown(`UPDATE tickets SET secret = 'known', issued_at = issued_at - ${5 * HOUR_MS};
    UPDATE events SET valid_until = ${Date.now() - 5 * MINUTE_MS};`);
  const at = Date.now() - 10 * MINUTE_MS;
  const token = tokenAt(at, { code, secret: 'known' });
  const { doorKey } = event;

  expect(await redeem(ana, code, { doorKey, ...token }), 'read now').toMatchObject({
    status: 400,
    error: expect.stringContaining('venceu'),
  });
  expect(await redeem(ana, code, { doorKey, ...token, sig: 'forged-signature', scanAt: at })).toMatchObject({ status: 400 });
  expect(await redeem(ana, other, { doorKey, ...token, scanAt: at }), "another ticket's code").toMatchObject({ status: 400 });
  expect(await redeem(ana, code, { doorKey }), 'after the last entry').toMatchObject({ status: 400, janela: 'tarde' });
  expect(await redeem(ana, code, { doorKey, scanAt: opened - MINUTE_MS })).toMatchObject({ status: 400, janela: 'cedo' });
  expect(await redeem(ana, code, { doorKey, ...token, scanAt: at }), 'it waited in the queue').toMatchObject({ status: 200 });
  const { scans } = await event.call<{ scans: DoorScan[] }>(`${event.path}/door/scans?k=${doorKey}`);
  expect(scans[0]).toMatchObject({ code, resultado: 'Entrada liberada', offline: true, quando: at });
});

test("a worker's link opens the door with their name, and ends with their removal", async ({ account, guest }) => {
  const ana = await account('Ana');
  const event = await organise(ana);
  const [first, second] = (await event.issue({ count: 2, buyerName: 'Beto' })) as [string, string];
  const { url } = await event.call<{ url: string }>(`${event.path}/door/staff`, { name: 'Biu' });
  expect(url).not.toContain(event.doorKey);

  const { page } = await guest();
  await page.goto(url);
  await expect(page.getByText('Portaria de Biu')).toBeVisible();
  const field = page.getByRole('textbox', { name: 'Código do ingresso' });
  await expect(field).toBeFocused();
  await field.fill(` ${first.toLowerCase().replace(/(.{4})/g, '$1 ')}`);
  await field.press('Enter');
  await expect(page.getByRole('status').filter({ hasText: 'Entrada liberada' })).toContainText('Beto');
  expect((await event.numbers()).por_operador).toEqual([{ name: 'Biu', n: 1 }]);

  const { staff } = await event.call<{ staff: DoorWorker[] }>(`${event.path}/door/staff`);
  await ana.context.request.delete(`${event.path}/door/staff/${staff[0]?.id}`);
  await field.fill(second);
  await field.press('Enter');
  await expect(page.getByRole('status').filter({ hasText: 'não vale mais' })).toBeVisible();
  await page.reload();
  await expect(page.getByText('Este link da portaria não vale mais.')).toBeVisible();
  expect(await event.numbers()).toMatchObject({ entradas: 1 });
});

test('a reading that hangs waits on the device, the next ones do not wait for it, and both go up', async ({ account, guest }) => {
  const event = await organise(await account('Ana'));
  const codes = (await event.issue({ count: 2 })) as [string, string];
  const { page, context } = await guest();
  await page.clock.install();
  await page.goto(event.door);
  let hangs = true;
  await context.route('**/redeem', (route) => (hangs ? undefined : route.continue()));
  const field = page.getByRole('textbox', { name: 'Código do ingresso' });
  const kept = page.getByRole('status').filter({ hasText: 'Sem rede — guardado no aparelho' });
  await field.fill(codes[0]);
  await field.press('Enter');
  await page.clock.runFor(11_000);
  await expect(kept).toBeVisible();
  await kept.click();
  await field.fill(codes[1]);
  await field.press('Enter');
  await expect(page.getByText('📴 2 leitura(s) guardada(s) no aparelho.')).toBeVisible();
  hangs = false;
  await page.clock.runFor(20_000);
  await expect(page.getByText('guardada(s) no aparelho')).toBeHidden();
  expect(await event.numbers()).toMatchObject({ entradas: 2, tentativas_duplicadas: 0 });
});

test('a phone whose clock is wrong says when a ticket was really read, also without network', async ({ account, guest }) => {
  const event = await organise(await account('Ana'));
  for (const [code, aheadMs] of [
    [(await event.issue())[0], -HOUR_MS],
    [(await event.issue())[0], HOUR_MS],
  ] as const) {
    const { page, context } = await guest();
    await page.addInitScript((ms) => {
      const now = Date.now;
      Date.now = () => now() + ms;
    }, aheadMs);
    await page.goto(event.door);
    const field = page.getByRole('textbox', { name: 'Código do ingresso' });
    await expect(field).toBeFocused();
    await context.setOffline(true);
    await field.fill(code);
    await field.press('Enter');
    const readAt = Date.now();
    await expect(page.getByText('📴 1 leitura(s) guardada(s) no aparelho.')).toBeVisible();
    const sent = page.waitForRequest('**/redeem');
    await context.setOffline(false);
    expect(Math.abs((await sent).postDataJSON().scanAt - readAt)).toBeLessThan(MINUTE_MS);
  }
});

test('a code that no server takes stops no other; what waits when a link ends goes up with the next link', async ({ account, guest }) => {
  const ana = await account('Ana');
  const event = await organise(ana);
  const codes = (await event.issue({ count: 2 })) as [string, string];
  await event.call(`${event.path}/door/staff`, { name: 'Biu' });
  const { staff } = await event.call<{ staff: DoorWorker[] }>(`${event.path}/door/staff`);
  const { page, context } = await guest();
  await page.goto(staff[0]?.url ?? '');
  const field = page.getByRole('textbox', { name: 'Código do ingresso' });
  async function read(code: string) {
    await field.fill(code);
    await field.press('Enter');
    await expect(field).toHaveValue('');
  }
  await expect(field).toBeFocused();
  await context.setOffline(true);
  await read('é'.repeat(3000)); // as much as a QR code holds
  await read(codes[0]);
  await context.setOffline(false);
  await expect(page.getByText('guardada(s) no aparelho')).toBeHidden();
  expect(await event.numbers()).toMatchObject({ entradas: 1 });

  await context.setOffline(true);
  await read(codes[1]);
  await ana.context.request.delete(`${event.path}/door/staff/${staff[0]?.id}`);
  await context.setOffline(false);
  await expect(page.getByRole('status').filter({ hasText: 'não vale mais' })).toBeVisible();
  await expect(page.getByText('📴 1 leitura(s) guardada(s) no aparelho.')).toBeVisible();
  await page.goto(event.door);
  await expect.poll(event.numbers).toMatchObject({ entradas: 2 });
});

test('a reading that finds no room in the one storage is kept in the other; without both the door says so', async ({ account, guest }) => {
  const event = await organise(await account('Ana'));
  const [code] = await event.issue();
  const { page, context } = await guest();
  await page.goto(event.door);
  const field = page.getByRole('textbox', { name: 'Código do ingresso' });
  await expect(field).toBeFocused();
  await context.setOffline(true);
  await page.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByRole('status').filter({ hasText: 'Sem rede — guardado no aparelho' })).toBeVisible();
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByRole('status').filter({ hasText: 'Sem rede — não foi guardado' })).toBeVisible();
});

test('after its first opening the door is there without network, and its camera reads', async ({ account, guest }) => {
  const event = await organise(await account('Ana'));
  const { page, context } = await guest({ serviceWorkers: 'allow' });
  await page.goto(event.door);
  await workerReady(page);
  const kept = ['/vendor/zxing/reader.wasm', `${event.path}/door/info`];
  const isKept = (paths: string[]) =>
    Promise.all(paths.map((path) => caches.match(path, { ignoreSearch: true }))).then((found) => found.every(Boolean));
  await expect.poll(() => page.evaluate(isKept, kept)).toBe(true);
  await context.setOffline(true);
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Baile no Pátio' })).toBeVisible();
  await page.getByRole('button', { name: 'Câmera' }).click();
  await expect(page.getByText('Aponte a câmera para o QR Code do ingresso.')).toBeVisible();
});
