/*
 * Lists screens of the ride and delivery app for testScreens: each entry gives an address, a root
 * element and, where needed, steps that bring the screen into the state to be looked at. The
 * functions under `prepare` talk to the server alone, in the name of the demo's passengers,
 * customers, drivers, stores and couriers, while those under `open` mostly click and type in the
 * page. Steps of one ride or order go out one after another, since a later one builds on what the
 * earlier ones left. Many helpers check a reply or wait for a text, so a failed step stops there.
 */
import type { Page } from '@playwright/test';
import { expect, type Town } from '../support/fixtures';
import { HOSTILE } from '../support/hostile';
import { testScreens } from '../support/screens';
import { askForRide, atTheWheel, call } from './two-sides';

/**
 * One point serves as the position the browser reports and as the one sent when a driver goes
 * online or a courier accepts, so the device and the server agree.
 */
const HERE = { lat: -8.0571, lng: -34.8829 };
const options = { permissions: ['geolocation'], geolocation: { latitude: HERE.lat, longitude: HERE.lng } };

/** Puts the demo's driver online and sends them a ride, which they carry on by these steps. */
const withRide =
  (...steps: string[]) =>
  async (page: Page, { resident }: Town) => {
    const post = async (who: Page, path: string, data: object = {}) => {
      const reply = await who.request.post(`/api/trazi/${path}`, { data });
      expect(reply.ok(), await reply.text()).toBe(true);
      return reply.json();
    };
    // The page passed in must be signed in as the driver, because this session goes online and
    // later acts on the ride. That happens before the passenger asks for one.
    await post(page, 'driver/status', { online: true, ...HERE });
    const { page: passenger } = await resident('marina');
    const from = `Rua da Aurora, 325 · Boa Vista · Recife ${HOSTILE}`;
    const to = 'Praça do Coreto, em frente à padaria · Graças · Recife';
    const trip = { from, to, vehicle: 'carro', origin: { lat: -8.06, lng: -34.881 }, destination: { lat: -8.0391, lng: -34.8949 } };
    const { ride } = await post(passenger, 'rides', trip);
    // Steps are the ends of URLs and run in the order given: withRide('accept', 'arrive') posts to
    // the ride's accept, then to its arrive. Without steps the ride stays on offer.
    for (const step of steps) await post(page, `rides/${ride.code}/${step}`);
  };

/** A customer's order at the store of "loja", carried on by its owner and a courier. */
const withOrder =
  (...steps: [who: string, path: string, data?: object][]) =>
  async (_: Page, { resident }: Town) => {
    // The customer is the same account whatever page was passed in, so one preparation serves the
    // store's screens and the courier's.
    const { page: marina } = await resident('marina');
    const data = { storeId: 1, items: [{ id: 1, qtd: 2 }], endereco: `Rua da Aurora, 325 ${HOSTILE}`, vehicle: 'moto', notes: HOSTILE };
    const placed = await marina.request.post('/api/trazi/orders', { data });
    expect(placed.ok(), await placed.text()).toBe(true);
    const { order } = await placed.json();
    // Each step brings its own actor: ['loja', 'status', { status: 'aceito' }] becomes a post to
    // the order's status from the store's account. A step without data sends an empty object.
    for (const [who, path, sent = {}] of steps) {
      const reply = await (await resident(who)).page.request.post(`/api/trazi/orders/${order.code}/${path}`, { data: sent });
      expect(reply.ok(), await reply.text()).toBe(true);
    }
  };
/**
 * The written type keeps each row a tuple. TypeScript would otherwise infer loose arrays, which
 * cannot be spread into withOrder. Further steps may follow the spread, such as a courier's
 * acceptance.
 */
const accepted: [string, string, object][] = [
  ['loja', 'status', { status: 'aceito' }],
  ['loja', 'buscar-entregador', {}],
];

const openTab = (name: string) => (page: Page) => page.getByRole('tab', { name }).click();
const partner = { as: 'loja', at: '/parceiro', root: '#view-parceiro', options };
const courier = { ...partner, as: 'entregador' };
const driver = { as: 'motorista', at: '/motorista', root: '#view-motorista', options };

/** A ride of the page's person, carried on by the demo's driver. */
const followed =
  (...steps: ('accept' | 'arrive' | 'start' | 'finish')[]) =>
  async (page: Page, { resident }: Town) => {
    // Here the page passed in is the passenger's and the driver gets another one, the reverse of
    // withRide. Without steps nobody takes the ride, which is the state for 'searching a driver'.
    const { page: driver } = await resident('motorista');
    const ride = await askForRide(page.request, {
      from: `Rua da Aurora, 325 ${HOSTILE}`,
      to: 'Praça do Coreto, em frente à padaria · Graças · Recife',
    });
    const drive = atTheWheel(driver.request, ride);
    for (const step of steps) await drive[step]();
  };
const passenger = { at: '/corrida', root: '#ride-tracking-panel', options };

const store = { as: null, at: '/loja/tempero-da-nair', root: 'body' };

const openCart = async (page: Page) => {
  await page.getByRole('button', { name: /^Adicionar Moqueca/ }).click();
  await page.getByRole('button', { name: 'Ver carrinho' }).click();
  await page.getByLabel('Endereço de entrega').fill('Rua da Aurora, 325');
  await expect(page.getByText(/^Entrega R/)).toBeVisible();
};

/** Opens the public page of a ride that a driver has accepted. */
async function openSharedRide(page: Page, town: Town) {
  // Inside this function atTheWheel is the driver's page and hides the imported function of that
  // name.
  const { page: atTheWheel } = await town.resident('motorista');
  await withRide('accept')(atTheWheel, town);
  const { page: passenger } = await town.resident('marina');
  // The passenger is the account that withRide asks with, so the new ride is among its rides.
  // Taking the first entry relies on that ride being listed first.
  const { rides } = await (await passenger.request.get('/api/trazi/rides')).json();
  const { compartilhamento } = await (await passenger.request.post(`/api/trazi/rides/${rides[0].code}/share`)).json();
  // Only the path of the link is kept: its host drops out, and goto puts the path onto the base
  // URL of the tests. A query or hash would be lost here.
  await page.goto(new URL(compartilhamento.url).pathname);
}

/** Orders from a store, and opens the order while a courier brings it. */
async function openOrder(page: Page, { resident }: Town) {
  const post = async (who: Page, path: string, data: object) => {
    const reply = await who.request.post(`/api/trazi/orders${path}`, { data });
    expect(reply.ok(), await reply.text()).toBe(true);
    return reply.json();
  };
  const { order } = await post(page, '', { storeId: 1, items: [{ id: 1, qtd: 2 }], endereco: 'Rua da Aurora, 325' });
  const act = async (handle: string, ...steps: [action: string, data?: object][]) => {
    const { page: provider } = await resident(handle);
    for (const [action, data = {}] of steps) await post(provider, `/${order.code}/${action}`, data);
  };
  await act('loja', ['status', { status: 'aceito' }], ['reply', { texto: 'Já está no forno.' }], ['buscar-entregador']);
  await act('entregador', ['courier', { acao: 'aceitar', ...HERE }], ['courier', { acao: 'coletar' }]);
  // The page was opened before the order existed, so its list has to be fetched again before the
  // row with this code can be clicked.
  await page.getByRole('button', { name: 'Atualizar' }).click();
  await page.locator(`[data-pedido="${order.code}"]`).click();
  await page.locator('#courier-card > button').click();
  await page.locator('#view-pedido summary').click();
  await expect(page.locator('#courier-perfil')).toBeVisible();
}

const openStore = async (page: Page) => {
  await page.getByRole('button', { name: /Tempero da Nair/ }).click();
  await page
    .getByRole('button', { name: /^Adicionar um/ })
    .first()
    .click();
  await page.getByText('Agendar ou dizer seu nome').click();
};

/** Prices fade while they are asked for. */
const pricesThere = (page: Page) => expect(page.locator('#ride-vehicles')).not.toHaveAttribute('aria-busy');

async function startHere(page: Page) {
  await page.locator('#ride-from-gps').click();
  await expect(page.locator('#ride-estado-origem')).toHaveText('✓ posição atual do celular');
}

/** Puts a destination beside the start that comes from the device, and asks for what the ride will be. */
async function chooseDestination(page: Page) {
  await startHere(page);
  await page.locator('#ride-to').pressSequentially('rua da lua');
  await page.locator('#ride-to-sugg').getByRole('option').first().click();
  await page.locator('#ride-to-num').fill('123');
  await page.locator('#ride-to-num').blur();
  // This text has to come first: the check for a missing aria-busy also holds before any price has
  // been asked for, so alone it could pass too early.
  await expect(page.locator('#ride-vehicles')).toContainText('até o destino');
  await pricesThere(page);
}
const request = { at: '/corrida', root: '#view-corrida', options };

// Rows spread a shared base first and put their own keys after it, because the later key wins:
// 'boarding code' replaces the driver's root with that of its sheet. Calls such as
// withRide('accept') only build a function while the table is read; nothing is sent until that
// function is called.
testScreens([
  {
    name: 'home of the rides',
    as: 'caio',
    at: '/trazi',
    root: '#view-trazi',
    open: (page) => page.getByText('Trabalhe com a gente').click(),
  },
  { name: 'home of the rides, at a desk', as: null, at: '/trazi', root: '#view-trazi', desktop: true },
  { name: 'order sheet', as: 'caio', at: '/trazi', root: '#trazi-store-sheet', open: openStore },
  { name: 'delivery', as: 'caio', at: '/pedidos', root: '#view-pedido', open: openOrder },
  { name: 'delivery at a desk', as: 'caio', at: '/pedidos', root: '#view-pedido', open: openOrder, desktop: true },
  { name: 'orders and rides', as: 'caio', at: '/pedidos', root: '#view-pedidos' },
  { name: 'orders and rides of a guest', as: null, at: '/pedidos', root: '#view-pedidos', userText: false },

  {
    ...request,
    name: 'ride request',
    async open(page) {
      await expect(page.locator('#ride-to-recentes')).toBeVisible();
      await startHere(page);
      await pricesThere(page);
    },
  },
  {
    ...request,
    name: 'addresses while typing',
    async open(page) {
      await page.locator('#ride-to').pressSequentially('farm');
      await expect(page.locator('#ride-to-sugg').getByRole('option').first()).toBeVisible();
    },
  },
  { ...request, name: 'ride request with both points', open: chooseDestination, userText: false },
  { ...request, name: 'ride request at a desk', open: chooseDestination, userText: false, desktop: true },
  {
    ...request,
    name: 'confirmation of a ride',
    userText: false,
    async open(page) {
      await chooseDestination(page);
      await page.locator('#ride-from-num').fill('S/N');
      await page.getByRole('button', { name: 'Pedir corrida' }).click();
      await expect(page.locator('#ride-confirm')).toBeVisible();
    },
  },
  { ...store, name: "a store's public page" },
  { ...store, name: 'cart of a store', open: openCart, root: '#carrinho' },
  {
    ...store,
    name: 'order without an account',
    async open(page) {
      await openCart(page);
      await page.getByLabel('Seu nome').fill('Ana');
      await page.getByLabel('WhatsApp').fill('(81) 90000-0000');
      await page.getByRole('button', { name: /^Enviar pedido/ }).click();
      await expect(page.getByText('Pague com Pix')).toBeVisible();
    },
  },
  { name: 'shared ride', as: null, at: '/viagem', open: openSharedRide, root: '#painel' },
  { ...passenger, name: 'searching a driver', prepare: followed() },
  { ...passenger, name: 'driver found', prepare: followed('accept'), open: (page) => page.locator('#driver-card').click() },
  {
    ...passenger,
    name: 'end of a ride',
    prepare: followed('accept', 'arrive', 'start'),
    async open(page, { resident }) {
      // The page must show the ride under way before the driver ends it. Otherwise it might load a
      // finished ride, and the change in front of a watching passenger would go untested.
      await expect(page.getByText('Em viagem')).toHaveCount(2);
      const { rides } = await (await page.request.get('/api/trazi/rides')).json();
      const { page: driver } = await resident('motorista');
      // The ride is ended through the server and not in this page, so the text below proves that
      // the page learned of it by itself.
      await call(driver.request, `rides/${rides[0].code}/finish`);
      await expect(page.getByText('Você chegou!')).toBeVisible();
    },
  },
  { ...passenger, name: 'followed ride at a desk', desktop: true, prepare: followed('accept') },
  { ...driver, name: 'driver, offline', userText: false },
  { ...driver, name: 'driver with a ride on offer', prepare: withRide(), open: (page) => expect(page.getByText('Aceitar')).toBeVisible() },
  { ...driver, name: 'driver on the way', prepare: withRide('accept') },
  { ...driver, name: 'driver at the door', prepare: withRide('accept', 'arrive') },
  {
    ...driver,
    name: 'boarding code',
    prepare: withRide('accept', 'arrive'),
    // With the driver at the door this button opens a sheet of its own, so the root below names
    // that sheet instead of the driver's view.
    open: (page) => page.locator('#mot-acao').click(),
    root: '#trazi-pin-sheet',
    userText: false,
  },
  {
    ...driver,
    name: "driver's money",
    async open(page) {
      await openTab('Dinheiro')(page);
      await page.getByText(/^Chave Pix: /).click();
      await page.getByText('Semanas anteriores').click();
    },
  },
  { ...driver, name: "driver's account", open: openTab('Conta') },
  { ...driver, name: 'programme for the first drivers', as: 'motorista2', open: openTab('Dinheiro'), userText: false },
  { ...driver, name: 'driver at a desk', desktop: true, prepare: withRide('accept') },
  { ...driver, name: 'sign-up of a driver', as: 'caio', userText: 'attributes' },
  { ...driver, name: 'sign-up of a driver, for guests', as: null, userText: false },
  {
    ...partner,
    name: "store's orders",
    prepare: withOrder(...accepted),
    async open(page) {
      await page.getByText('Falar com').first().click();
      await page.getByRole('button', { name: '👤' }).first().click();
    },
  },
  {
    ...partner,
    name: "store's menu and forms",
    async open(page) {
      await openTab('Cardápio')(page);
      await page.getByRole('button', { name: 'Editar loja' }).click();
      // The name matches as a part of the label, so 'Editar loja' counts as well; index 1 takes
      // the second match on the page.
      await page.getByRole('button', { name: 'Editar', exact: false }).nth(1).click();
      await page.getByText('Importar cardápio').click();
    },
  },
  {
    ...partner,
    name: "store's page and charges",
    async open(page) {
      await openTab('Loja')(page);
      await page.getByText('Pix para cobrança').click();
      await page.getByLabel('Chave Pix (CPF').fill('123.456.789-00');
      await page.getByLabel('Nome do beneficiário').fill('Nair');
      await page.getByRole('button', { name: 'Gerar Pix' }).click();
    },
  },
  { ...partner, name: 'store at a desk', desktop: true, prepare: withOrder() },
  { ...courier, name: 'courier with orders on offer', prepare: withOrder(...accepted) },
  { ...courier, name: 'courier on the way', prepare: withOrder(...accepted, ['entregador', 'courier', { acao: 'aceitar' }]) },
  { ...courier, name: "courier's account", open: openTab('Conta') },
  { ...partner, name: 'sign-up of a store or courier', as: 'caio', userText: false },
]);
