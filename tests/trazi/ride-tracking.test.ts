import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { expect, test } from '../support/fixtures';
import { askForRide, atTheWheel, call, HERE, THERE } from './two-sides';

test.use({ demo: true });

const panel = (page: Page) => page.locator('#ride-tracking-panel');
const expectInPanel = (page: Page, text: string) => expect(panel(page)).toContainText(text);
const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();

/** What a camera reads from the Pix code on the screen. */
async function scanPix(page: Page) {
  const picture = await page.getByRole('img', { name: 'QR Code do Pix para o motorista' }).screenshot();
  const [read] = await readBarcodes(picture);
  return read?.text;
}

test('a ride is followed from the search to the door, and each reload finds it again', async ({ resident }) => {
  const [ana, jorge] = [await resident('marina'), await resident('motorista')];
  const { page } = ana;
  const ride = await askForRide(page.request);
  const driver = atTheWheel(jorge.page.request, ride);
  await page.goto('/corrida'); // asked for on another device
  await expectInPanel(page, 'Buscando um veículo perto de você');

  await driver.accept();
  await driver.driveTo(HERE);
  await expectInPanel(page, 'Jorge Cavalcanti');
  for (let visit = 0; visit < 2; visit++) {
    await expect(page.getByLabel(/^Código de embarque: \d \d \d \d$/)).toHaveText(ride.pin);
    await expect(page.locator('#driver-plate')).toHaveText('PGW2C48');
    await expect(page.locator('#track-fare-valor')).toHaveText(/^R\$\s\d+,\d\d$/);
    if (!visit) await page.reload();
  }

  const car = page.locator('.ride-vehicle');
  await expect(car).toBeVisible();
  const glide = await car.evaluateHandle((marker) => {
    // Time passes by the frame, so that a busy machine draws the whole way, too.
    const nextFrame = requestAnimationFrame.bind(window);
    let now = performance.now();
    performance.now = () => now;
    window.requestAnimationFrame = (draw) =>
      nextFrame(() => {
        now += 50;
        draw(now);
      });
    const watch = async () => {
      const places = new Set<string>();
      while (places.size < 5) {
        places.add((marker as HTMLElement).style.transform);
        await new Promise(nextFrame);
      }
      return marker.isConnected;
    };
    return { isSameMarker: watch() };
  });
  await driver.driveTo({ lat: HERE.lat + 0.004, lng: HERE.lng - 0.004 });
  expect(await glide.evaluate(({ isSameMarker }) => isSameMarker), 'the same marker glides').toBe(true);

  await driver.arrive();
  await expectInPanel(page, 'Procure Jorge Cavalcanti em Chevrolet Onix · placa PGW2C48.');
  await expect(page.getByRole('button', { name: 'Cancelar corrida' }), 'or the driver would have to do it for her').toBeVisible();
  await driver.start();
  await expectInPanel(page, 'Você está a caminho do destino');
  await expect(page.getByRole('button', { name: 'Cancelar corrida' })).toBeHidden();
  await expect(page.getByText('Código de embarque', { exact: true })).toBeHidden();
  const another = page.getByRole('button', { name: 'Pedir outra corrida' });
  await expect(another).toBeHidden();
  await driver.driveTo(THERE);
  await expect(another, 'or a driver who does not end it would keep her there').toBeVisible();
  await driver.finish();
  await expectInPanel(page, 'Você chegou!');
});

test('after the trip there are the Pix, the stars and the receipt', async ({ resident }) => {
  const [ana, jorge] = [await resident('marina'), await resident('motorista')];
  const { page } = ana;
  const ride = await askForRide(page.request);
  const driver = atTheWheel(jorge.page.request, ride);
  await page.goto('/corrida');
  await expectInPanel(page, ride.code);
  await driver.accept();
  await driver.arrive();
  await driver.start();
  await driver.finish();

  await page.evaluate(() => localStorage.clear()); // hours later, or on another device
  await page.goto('/corrida');
  await expectInPanel(page, 'Já paguei');
  await page.goto('/pedidos');
  await page.getByRole('link', { name: 'Pagar', exact: true }).click();
  const code = page.getByLabel('Pix copia e cola · “Jorge Cavalcanti”');
  await expect(code).toHaveValue(/^000201/);
  prepareZXingModule({
    overrides: { wasmBinary: readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm').buffer as ArrayBuffer },
  });
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme });
    expect(await scanPix(page), colorScheme).toBe(await code.inputValue());
  }
  await tap(page, 'Já paguei');
  await expectInPanel(page, 'Aguardando motorista');
  const openReceipt = async () => {
    const popup = page.waitForEvent('popup');
    await tap(page, /Ver recibo/);
    return (await popup).getByRole('main');
  };
  await expect((await openReceipt()).getByText('Total', { exact: true }), 'only the driver knows that it is paid').toBeVisible();
  await page.bringToFront();
  await driver.received();
  await expectInPanel(page, 'Conferido');
  await page.route('**/rate', (route) => route.fulfill({ status: 429, json: { error: 'Tente de novo.' } }), { times: 1 });
  await tap(page, '4 estrelas');
  await expect(page.getByText('Tente de novo.')).toBeVisible();
  await tap(page, '4 estrelas');
  await expectInPanel(page, 'Sua nota: 4 de 5');

  const receipt = await openReceipt();
  await expect(receipt).toContainText('★★★★ (4/5)');
  await expect(receipt).toContainText('Total pago');
  await page.bringToFront();
  await tap(page, 'Pedir outra corrida');
  await expect(page.getByRole('button', { name: 'Pedir corrida' })).toBeVisible();
  await page.reload();
  await expect(page.getByRole('button', { name: 'Pedir corrida' })).toBeVisible();
});

test('a failing server does not lose a ride, and a late answer does not revive a cancelled one', async ({ resident, changeTown }) => {
  const [ana, jorge] = [await resident('marina'), await resident('motorista')];
  const { page } = ana;
  const ride = await askForRide(page.request);
  const driver = atTheWheel(jorge.page.request, ride);
  await driver.accept();
  await driver.driveTo(THERE);
  await page.goto('/corrida');
  await expectInPanel(page, 'Jorge Cavalcanti');

  let failing = true;
  await page.route('**/track', (route) => (failing ? route.fulfill({ status: 500, json: {} }) : route.continue()));
  await page.reload();
  await expect(page.getByText('Sem conexão. Tentando de novo…')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Pedir corrida' })).toBeHidden();
  failing = false;
  await expectInPanel(page, 'Jorge Cavalcanti');
  await expect(page.getByText(/^Chegada em/)).toBeVisible();
  await changeTown('UPDATE rides SET seen_at = 1'); // starts the server again
  await expect(page.getByText('Motorista encontrado')).toBeVisible();
  await expect(page.getByText(/^Chegada em/), 'of a driver whose phone has been silent').toBeHidden();

  await page.unrouteAll();
  const cancelled = page.waitForResponse('**/cancel');
  await page.route(
    '**/track',
    async (route) => {
      const before = await route.fetch();
      await cancelled;
      await route.fulfill({ response: before });
    },
    { times: 1 },
  );
  await page.waitForRequest('**/track');
  await tap(page, 'Cancelar corrida');
  await tap(page, /^Cancelar a corrida/);
  await expectInPanel(page, 'Nenhum valor foi cobrado por esta corrida.');
  const asks: string[] = [];
  page.on('request', (request) => request.url().endsWith('/track') && asks.push(request.url()));
  await page.reload();
  await expect(page.getByRole('button', { name: 'Pedir corrida' })).toBeVisible();
  expect(asks, 'a ride that has ended is not asked for').toEqual([]);

  const { code } = await askForRide(page.request);
  await page.reload();
  await expectInPanel(page, code);
  await call(page.request, `rides/${code}/cancel`); // the rest on another device
  const next = await askForRide(page.request);
  await page.reload();
  await expectInPanel(page, next.code);
});

test('a ride is shared by a link that ends at once', async ({ resident, guest }) => {
  const [{ page }, stranger] = [await resident('marina', { permissions: ['clipboard-read', 'clipboard-write'] }), await guest()];
  await askForRide(page.request, { scheduledAt: Date.now() + 40 * 60_000 });
  await page.goto('/corrida?destino=Rua+da+Lua%2C+45&destinoLat=-8.066000&destinoLng=-34.876000');
  await expectInPanel(page, 'Sua corrida está reservada');
  await tap(page, 'Pedir outra corrida');
  await expect(page.locator('#ride-to-num'), 'where another screen has sent them').toHaveValue('45');
  await askForRide(page.request); // on another device; this one remembers the booking
  await page.reload();
  await tap(page, 'Compartilhar viagem');
  await expect(page.getByText('Link copiado. Cole no WhatsApp de quem vai acompanhar.')).toBeVisible();
  const link = await page.evaluate(() => navigator.clipboard.readText());
  const follow = () => stranger.context.request.get(`/api/trazi/share/${link.split('/').at(-1)}`);
  expect((await follow()).status()).toBe(200);
  await tap(page, 'Parar');
  await tap(page, /^Parar compartilhamento/);
  await expect(page.getByRole('button', { name: 'Copiar link' })).toBeHidden();
  expect((await follow()).status()).toBe(404);
});
