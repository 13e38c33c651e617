/*
 * Orders from a store through the browser while the line goes bad: routes hold answers back,
 * swallow them or swap them, and some tests move the clock or cut the connection. Many tests then
 * ask the server through ownOrders what was really stored, and so compare it with what the page
 * claims. Stores and couriers act over the API from their own sessions. A route must be in place
 * before the tap that sets off its request; requests made with context.request go past these
 * routes. The last tests turn to the map, the home and the browser's history.
 */
import type { Page, Route } from '@playwright/test';
import type { TraziOrderItem, TraziStore } from '../../client/trazi/records';
import { type Account, expect, signIn, test } from '../support/fixtures';

test.use({ demo: true });

const storeSheet = (page: Page) => page.getByRole('dialog', { name: 'Tempero da Nair' });
/**
 * Matched by its beginning, since the label goes on with the total, as in 'Pedir entrega por R$
 * 44,90', and changes with the cart.
 */
const orderButton = (page: Page) => page.getByRole('button', { name: /^Pedir entrega/ });

/** Opens the sheet of a store and fills its cart: two of the first dish, one of the second. */
async function fillCart(page: Page, address = 'Rua da Aurora, 325') {
  await page.goto('/trazi');
  await page.getByRole('button', { name: /Tempero da Nair/ }).click();
  const add = storeSheet(page).getByRole('button', { name: /^Adicionar um/ });
  await add.first().dblclick();
  await add.nth(1).click();
  await page.getByLabel('Endereço de entrega').fill(address);
  // Waiting for the delivery price means that the button shows the full total when this returns.
  // An address of five characters or fewer, such as 'Rua', is expected to get no price, so waiting
  // for one would time out.
  if (address.length > 5) await expect(page.locator('#trazi-sheet-frete')).toHaveText(/R\$/);
}

const ownOrders = async ({ context }: Pick<Account, 'context'>): Promise<TraziOrderItem[]> =>
  (await (await context.request.get('/api/trazi/orders?mine=1')).json()).orders;

test('an order from the menu to the stars, on a slow line, across a reload, a failing server and a cut', async ({
  someone,
  resident,
  openBrowser,
}) => {
  const [ana, store, courier] = [await someone('Ana'), await resident('loja'), await resident('entregador')];
  const { page, context } = ana;
  await context.route('**/api/trazi/orders', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 600));
    await route.continue();
  });
  await fillCart(page);
  const total = (await orderButton(page).innerText()).replace('Pedir entrega por ', '');
  // All five clicks happen inside one script run, before the answer to the first can be handled.
  // Clicks by Playwright would each wait for the button to be ready, and so could miss a double
  // order.
  await orderButton(page).evaluate((button) => {
    for (let tap = 0; tap < 5; tap++) (button as HTMLButtonElement).click();
  });
  await expect(page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();
  await expect(page.locator('#order-total')).toHaveText(total);
  const [order, ...more] = await ownOrders(ana);
  expect(more, 'five taps are one order').toEqual([]);

  const act = async (who: Account, action: string, data: object = {}) =>
    expect((await who.context.request.post(`/api/trazi/orders/${order?.code}/${action}`, { data })).ok(), action).toBe(true);
  await act(store, 'status', { status: 'aceito' });
  await expect(page.getByRole('heading', { name: 'Seu pedido entrou na fila' })).toBeVisible();

  // The failure is in place before the reload, so the page starts again without an answer from the
  // server. Once the route is gone nobody reloads or taps: the heading has to come back through
  // the page's own next try.
  await context.route('**/track', (route) => route.fulfill({ status: 500, json: { error: 'Erro' } }));
  await page.reload();
  await expect(page.getByText('Tentando de novo')).toBeVisible();
  await context.unroute('**/track');
  await expect(page.getByRole('heading', { name: 'Seu pedido entrou na fila' })).toBeVisible();

  await context.setOffline(true);
  // Only after the page has noticed the cut do the store and the courier act, from connections
  // that still work. The courier's name can therefore reach the page only once the line is back.
  await expect(page.getByText(/Sem conexão: seu pedido como estava às/)).toBeVisible();
  await act(store, 'buscar-entregador');
  await act(courier, 'courier', { acao: 'aceitar' });
  await context.setOffline(false);
  await expect(page.getByText('Wesley Santana')).toBeVisible();
  await expect(page.getByText(/Sem conexão/)).toBeHidden();
  const [phone, tablet] = [courier.context.request, (await openBrowser()).request];
  await tablet.post('/api/auth/login', { data: { login: 'entregador', senha: 'vorale123' } });
  // The phone's session accepted the order, while the tablet is merely signed in to the same
  // account. The tablet reports last, with -8.12, yet the customer must still see -8.06: the
  // session that took the order counts, not the latest report.
  for (const [device, lat] of [[phone, -8.06] as const, [tablet, -8.12] as const])
    await device.post('/api/trazi/courier/ping', { data: { code: order?.code, lat, lng: -34.88 } });
  const tracked = await (await context.request.get(`/api/trazi/orders/${order?.code}/track`)).json();
  expect(tracked.order.entregador.posicao, 'while their tablet lies at home').toEqual({ lat: -8.06, lng: -34.88 });
  for (const acao of ['coletar', 'entregar']) await act(courier, 'courier', { acao });

  await page.getByRole('button', { name: 'Confirmar que recebi' }).click();
  await expect(page.getByRole('heading', { name: 'Bom apetite!' })).toBeVisible();
  await page.getByRole('button', { name: '4 estrelas' }).click();
  await expect(page.getByText('Sua nota: 4 de 5')).toBeVisible();
  await expect(page.getByRole('button', { name: '5 estrelas' })).toBeDisabled();
});

test('an order and its cancellation are done once, and pass for done, when their answers are lost', async ({ someone }) => {
  const ana = await someone('Ana');
  const loseAnswer = (path: string) =>
    ana.context.route(
      path,
      async (route) => {
        // route.fetch lets the request reach the server, so the order or the cancellation is
        // really done before the page hears of a 502. With times: 1 a second attempt gets through
        // and meets what the first one did.
        await route.fetch();
        await route.fulfill({ status: 502, body: 'Bad gateway' });
      },
      { times: 1 },
    );
  await fillCart(ana.page);
  await loseAnswer('**/api/trazi/orders');
  await orderButton(ana.page).click();
  await expect(ana.page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();
  await loseAnswer('**/cancel');
  await ana.page.getByRole('button', { name: 'Cancelar pedido' }).click();
  await ana.page.getByRole('button', { name: 'Cancelar o pedido' }).click();
  await expect(ana.page.getByRole('heading', { name: 'Esse pedido foi cancelado' })).toBeVisible();
  await expect(ana.page.getByText('Não foi possível')).toBeHidden();
  // Matching against an array also checks its length, so this means exactly one order, and that
  // one cancelled.
  expect(await ownOrders(ana)).toMatchObject([{ statusInterno: 'cancelado' }]);
});

test('an order survives a cut of ten seconds, and after a longer one nobody reads that there is none', async ({ someone }) => {
  const ana = await someone('Ana');
  const { page, context } = ana;
  await page.clock.install();
  const cutLine = () =>
    context.route('**/*', async (route) => {
      // A POST is carried out by the server before the page sees it fail, which is the hard case:
      // the order exists and the page cannot know. Other requests fail without being sent on.
      if (route.request().method() === 'POST') await route.fetch();
      await route.abort();
    });
  const order = async (cutMs: number) => {
    await fillCart(page);
    await cutLine();
    // The listener is set up before the tap so that the failure cannot slip by. The clock is moved
    // on only after this first failure, which makes cutMs count from there.
    const lost = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/api/trazi/orders'));
    await orderButton(page).click();
    await lost;
    await page.clock.runFor(cutMs);
  };
  await order(10_000);
  await context.unroute('**/*');
  await expect(page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();

  // Past 30 seconds the page has given up and says that the order may have arrived. The second tap
  // must then find that order and not place another: two calls of order() leave two orders,
  // although the button is tapped three times.
  await order(31_000);
  await expect(storeSheet(page).getByText('o pedido pode ter chegado à loja')).toBeVisible();
  await context.unroute('**/*');
  await orderButton(page).click();
  await expect(page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();
  expect(await ownOrders(ana)).toHaveLength(2);
});

test('an order whose answer hangs is known after 15 seconds, and is one order', async ({ someone }) => {
  const ana = await someone('Ana');
  const { page, context } = ana;
  await page.clock.install();
  await page.addInitScript(() => {
    // The clock of the test does not move the browser's own timeouts.
    AbortSignal.timeout = (ms) => {
      const timeout = new AbortController();
      setTimeout(() => timeout.abort(new DOMException('Timed out', 'TimeoutError')), ms);
      return timeout.signal;
    };
  });
  await fillCart(page);
  // The promise resolves with the route itself, so the request stays open until the test answers
  // it, which leaves time to close the sheet.
  const sent = new Promise<Route>((resolve) => void context.route('**/api/trazi/orders', resolve, { times: 1 }));
  await orderButton(page).click();
  const refused = await sent;
  await page.keyboard.press('Escape');
  await expect(storeSheet(page)).toBeHidden();
  // The refusal is made up here and the server never gets this first request. That is why a single
  // order is expected at the end, although the button is tapped twice.
  await refused.fulfill({ status: 409, json: { error: 'A loja fechou agora.' } });
  await expect(storeSheet(page).getByText('A loja fechou agora.'), 'also where the sheet was closed meanwhile').toBeVisible();

  const stored = new Promise<void>((resolve) => {
    // The server stores the order, but the route is neither fulfilled nor aborted, so the page is
    // left waiting until its own time limit.
    void context.route('**/api/trazi/orders', (route) => route.fetch().then(() => resolve()), { times: 1 });
  });
  await orderButton(page).click();
  await stored;
  await page.keyboard.press('Escape');
  await page.locator('[data-loja] > .open').last().click();
  await expect(page.locator('.toast')).toContainText('Seu pedido ainda está sendo enviado.');
  await page.clock.runFor(15_000);
  await expect(page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();
  expect(await ownOrders(ana)).toHaveLength(1);
});

test('an order whose answer never came is the same one when the app is opened again, unless it was cancelled', async ({ someone }) => {
  const ana = await someone('Ana');
  const orderAgain = async (meanwhile?: (code: string) => Promise<unknown>) => {
    const lost = await ana.context.newPage();
    await fillCart(lost);
    const arrived = new Promise<string>((resolve) => {
      // The page hears nothing.
      void ana.context.route('**/api/trazi/orders', async (route) => resolve((await (await route.fetch()).json()).order.code));
    });
    await orderButton(lost).click();
    const code = await arrived;
    await lost.close();
    await ana.context.unroute('**/api/trazi/orders');
    await meanwhile?.(code);

    const page = await ana.context.newPage();
    await page.goto('/trazi');
    await expect(page.getByRole('link', { name: 'Pedido em andamento' })).toBeVisible();
    await fillCart(page);
    await orderButton(page).click();
    await expect(page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();
    return (await ownOrders(ana)).map(({ statusInterno }) => statusInterno);
  };
  expect(await orderAgain()).toEqual(['novo']);
  const cancel = (code: string) => ana.context.request.post(`/api/trazi/orders/${code}/cancel`, { data: {} });
  // The person is the same in both rounds, so the list grows. Round one ends with one order,
  // because ordering again finds the lost one. In round two the lost order is cancelled before the
  // app opens again, so the same cart makes a new one: the old 'novo', the 'cancelado' and the new
  // 'novo'.
  expect(await orderAgain(cancel)).toEqual(['novo', 'cancelado', 'novo']);
});

test('what the sheet shows is what is ordered: late prices, a changed one, and what is missing', async ({ someone }) => {
  const ana = await someone('Ana');
  const { page, context } = ana;
  await fillCart(page, 'Rua');
  await orderButton(page).click();
  await expect(page.getByText('Informe o endereço completo da entrega.')).toBeVisible();

  // The price of the first address arrives after that of the second.
  const quote = (preco: number) => ({ json: { opcoes: [{ id: 'moto', preco, etaMin: 20 }], km: 2 } });
  // Set by the route once the quote for 'Rua Longe' has come in, and called after the second
  // address shows R$ 7,00. The late answer of 99 must then leave that price alone.
  let answerFirst = () => {};
  await context.route('**/api/trazi/quote?*', async (route) => {
    const isFirst = route.request().url().includes('Longe');
    if (isFirst) await new Promise<void>((resolve) => (answerFirst = resolve));
    await route.fulfill(quote(isFirst ? 99 : 7)).catch(() => {}); // the page has given the first one up
  });
  const address = page.getByLabel('Endereço de entrega');
  // Waiting for the request before typing the next address makes sure that the first quote is
  // really under way; a quick second fill could otherwise take its place.
  const [asked] = await Promise.all([page.waitForRequest(/Longe/), address.fill('Rua Longe, 900')]);
  expect(asked.url()).toContain('tipo=entrega');
  await address.fill('Rua da Aurora, 325');
  await expect(page.locator('#trazi-sheet-frete')).toHaveText('R$ 7,00');
  answerFirst();
  await expect(page.getByRole('radio', { name: /Carro/ }), 'nobody delivers by car').toBeDisabled();
  await expect(page.locator('#trazi-sheet-frete')).toHaveText('R$ 7,00');

  // The server asks for another price than the one on screen, and the first dish has left the menu.
  await context.unroute('**/api/trazi/quote?*');
  // Only the menu that the page reads loses its first dish. The faked quote is gone too, so the
  // delivery now costs what the server says: R$ 6,00 instead of 7,00.
  await context.route('**/menu', async (route) => {
    const { produtos, ...rest } = await (await route.fetch()).json();
    await route.fulfill({ json: { ...rest, produtos: produtos.slice(1) } });
  });
  await orderButton(page).click();
  await expect(page.getByText(/^O total mudou/)).toBeVisible();
  // The first tap only brings the notice of the new total. Nothing may be stored until the
  // customer has seen that price and tapped again.
  expect(await ownOrders(ana)).toEqual([]);
  await expect(page.locator('#trazi-sheet-frete')).toHaveText('R$ 6,00');
  const [sent] = await Promise.all([page.waitForRequest('**/api/trazi/orders'), orderButton(page).click()]);
  // The cart held two of the first dish and one of the second. With the first off the menu, one
  // line is left to send.
  expect(sent.postDataJSON().items).toHaveLength(1);
});

test('a guest finds the cart again after signing in; a session that has ended changes nothing', async ({ guest, someone }) => {
  const { page } = await guest();
  await fillCart(page);
  const label = await orderButton(page).innerText();
  await orderButton(page).click();
  await page.getByRole('link', { name: 'Já tenho conta' }).click();
  await signIn(page, 'caio', 'vorale123');
  await expect(orderButton(page)).toHaveText(label);

  const ana = await someone('Ana');
  await fillCart(ana.page);
  await orderButton(ana.page).click();
  // The 401 comes from the route, so the server never hears of the cancellation. The page must
  // offer an account and not call the order cancelled, which the state 'novo' confirms.
  await ana.context.route('**/cancel', (route) => route.fulfill({ status: 401, json: { error: 'Entre.' } }));
  await ana.page.getByRole('button', { name: 'Cancelar pedido' }).click();
  await ana.page.getByRole('button', { name: 'Cancelar o pedido' }).click();
  await expect(ana.page.getByRole('link', { name: 'Criar conta grátis' })).toBeVisible();
  expect(await ownOrders(ana)).toMatchObject([{ statusInterno: 'novo' }]);
});

test('a street from the position waits for its house number, and a tap beside the sheet loses nothing', async ({ someone }) => {
  const onAStreet = { latitude: -8.0571, longitude: -34.8829 }; // of whose houses the town knows none
  const { page } = await someone('Ana', { geolocation: onAStreet, permissions: ['geolocation'] });
  await page.goto('/trazi');
  await page.getByRole('button', { name: /Tempero da Nair/ }).click();
  const located = page.waitForResponse('**/api/trazi/reverse?*');
  await page.getByLabel('Endereço de entrega').click();
  await located;
  await expect(page.getByText('Falta o número da casa.')).toBeVisible();
  await storeSheet(page)
    .getByRole('button', { name: /^Adicionar um/ })
    .first()
    .click();
  await expect(orderButton(page)).toHaveText('Pedir entrega por R$ 44,90'); // the dish and its delivery
  await page.mouse.click(5, 5);
  await expect(storeSheet(page)).toBeHidden();
  await page.getByRole('button', { name: /^Continuar pedido/ }).click();
  await expect(orderButton(page)).toHaveText('Pedir entrega por R$ 44,90');

  await orderButton(page).click();
  await expect(page.getByText('Qual é o número da casa?')).toBeVisible();
  // Nothing is clicked before typing, so the page itself must have put the cursor behind the
  // street's name. At the end of the field the text would come after the comma, and the pattern
  // below would fail.
  await page.keyboard.type(' s/n');
  await expect(page.getByLabel('Endereço de entrega')).toHaveValue(/^Rua da Lua s\/n, /);
  await orderButton(page).click();
  await expect(page.getByRole('heading', { name: 'Avisando o comércio' })).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('button', { name: /Tempero da Nair/ })).toBeVisible();
  await expect(page.getByRole('button', { name: /^Continuar pedido/ }), 'it has been ordered').toBeHidden();
});

test('a name on a map is text in a browser that would take it for markup', async ({ resident }) => {
  const { page, context } = await resident('caio', { bypassCSP: true });
  // The policy is bypassed and trustedTypes removed before the page's scripts run. With neither to
  // stop markup, the result depends on how the page itself writes the name.
  await page.addInitScript(() => Object.defineProperty(window, 'trustedTypes', { value: undefined }));
  const name = 'Bar <img src=x> do Zé';
  const data = { storeId: 1, items: [{ id: 1, qtd: 1 }], endereco: 'Rua da Aurora, 325' };
  const placed = await (await context.request.post('/api/trazi/orders', { data })).json();
  const { order } = await (await context.request.get(`/api/trazi/orders/${placed.order.code}/track`)).json();
  await context.route('**/track', (route) => route.fulfill({ json: { order: { ...order, store: name } } }));
  await page.goto('/pedido');
  await page.locator('.ride-pin').first().hover();
  // Read as markup, the tag would become an element and vanish from the text. Finding the whole
  // name, brackets included, shows that it was written as text.
  await expect(page.locator('.leaflet-tooltip')).toHaveText(name);
});

test('the home finds, keeps and reloads stores', async ({ someone }) => {
  const { page, context } = await someone('Ana', { viewport: { width: 390, height: 844 } });
  await context.route('**/api/trazi/stores*', (route) => route.fulfill({ status: 500, json: {} }));
  await page.goto('/trazi');
  await expect(page.getByText('Não foi possível carregar as lojas agora.')).toBeVisible();
  await context.unroute('**/api/trazi/stores*');
  await page.getByRole('button', { name: 'Tentar de novo' }).click();

  const { stores }: { stores: TraziStore[] } = await (await context.request.get('/api/trazi/stores')).json();
  const shown = page.locator('.store .name');
  // Expected names come from the server's own list, so the test does not depend on which stores
  // there are. Comparing with an array also checks their number and order.
  const namesOf = (...categories: string[]) => stores.filter(({ cat }) => categories.includes(cat)).map(({ nome }) => nome);
  await expect(shown).toHaveCount(stores.length);
  // Typed with spaces around it and without the accent, and it still has to find the category
  // 'Farmácia'.
  await page.getByLabel('Buscar no Trazi').fill(' farmacia ');
  await expect(shown).toHaveText(namesOf('Farmácia'));
  await page.getByRole('button', { name: 'Ver todos' }).click();
  await page.getByRole('button', { name: 'Restaurante', exact: true }).click();
  await expect(shown).toHaveText(namesOf('Restaurantes', 'Pizza', 'Lanches', 'Padaria'));

  await page.getByRole('button', { name: 'Propaganda 3' }).click();
  await page.getByRole('button', { name: 'Quero vender' }).click();
  await expect(page.getByRole('link', { name: /Parceiro/ })).toBeVisible();

  await page.getByRole('link', { name: 'Favoritos' }).click();
  await expect(page.getByText('Você ainda não favoritou nenhuma loja.')).toBeVisible();
  await page.getByRole('link', { name: 'Início' }).click();
  await page.getByRole('button', { name: 'Adicionar aos favoritos' }).first().click();
  await page.reload();
  await page.getByRole('link', { name: 'Favoritos' }).click();
  await expect(shown).toHaveText([stores[0]?.nome ?? '']);

  await page.getByRole('link', { name: 'Início' }).click();
  await page.getByRole('button', { name: 'Recife - PE' }).click();
  await page.getByRole('button', { name: 'Fortaleza' }).click();
  await expect(page.getByText('Nenhum comércio parceiro por aqui ainda.')).toBeVisible();
});

test('going back leads through the screens of an order and out of them; a second device finds it, and a notice its own', async ({
  someone,
  resident,
}) => {
  const { page, context } = await someone('Ana');
  await page.goto('/grupos');
  // Clicking the link inside the page keeps the app's own navigation, which goto would replace
  // with a fresh load.
  await page.evaluate(() => document.querySelector<HTMLElement>('a[href="/trazi"]')?.click());
  await page.getByRole('button', { name: /Tempero da Nair/ }).click();
  await expect(storeSheet(page)).toBeVisible();
  await page.goBack();
  await expect(storeSheet(page)).toBeHidden();
  await expect(page).toHaveURL('/trazi');

  // Without an order its screen gives its place in the history to the home.
  await page.goto('/pedido');
  await expect(page).toHaveURL('/trazi');
  // The history now holds /grupos, /trazi and the entry that /pedido gave up to /trazi. The first
  // step back therefore stays on /trazi and the second reaches /grupos; a leftover /pedido would
  // send the visitor forward again.
  await page.goBack();
  await expect(page).toHaveURL('/trazi');
  await page.goBack();
  await expect(page).toHaveURL('/grupos');

  const data = { storeId: 1, items: [{ id: 1, qtd: 1 }], endereco: 'Rua da Aurora, 325' };
  const place = async (): Promise<string> => (await (await context.request.post('/api/trazi/orders', { data })).json()).order.code;
  const code = await place(); // from elsewhere
  // The stored code belongs to none of this person's orders, so the screen must pass over it and
  // show the one the server knows.
  await page.evaluate(() => localStorage.setItem('trazi-ultimo-pedido', '{"code":"ALHEIO"}')); // of whoever had the device before
  await page.goto('/pedido');
  await expect(page.getByText(`#${code}`)).toBeVisible();

  // place() reads data at each call, so the second order has two of the dish. Only this one is
  // accepted by the store, and the notice must lead to it.
  data.items = [{ id: 1, qtd: 2 }];
  const second = await place();
  const { context: store } = await resident('loja');
  await store.request.post(`/api/trazi/orders/${second}/status`, { data: { status: 'aceito' } });
  await page.goto('/');
  await page.getByRole('button', { name: /^Notificações/ }).click();
  await page.getByText('Pedido aceito: “Tempero da Nair”').click();
  await expect(page.getByText(`#${second}`)).toBeVisible();
});
