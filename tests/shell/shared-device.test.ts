import type { Page, Route } from '@playwright/test';
import { organise } from '../local/tickets/steps';
import { expect, test, workerReady } from '../support/fixtures';

const stored = (page: Page) => page.evaluate(() => JSON.stringify({ ...localStorage }));

const loseAnswer = (route: Route) => route.fetch({ maxRedirects: 0 }).then(() => route.abort());

async function writeDraft(page: Page, text: string) {
  await page.goto('/');
  await page.getByLabel('Sua publicação').click();
  await expect(page.locator('[data-draft]').first()).toBeAttached();
  await page.getByLabel('Sua publicação').fill(text);
  await expect.poll(() => stored(page)).toContain(text);
  await page.goto('/feira');
}

test('disconnecting an account asks for its unsaved recording, and erases its drafts alone, also if the answer is lost', async ({
  someone,
  account,
}) => {
  const { page, user } = await someone('Ana');
  const caio = await account('Caio');
  page.on('dialog', (dialog) => dialog.accept());
  await writeDraft(page, 'segredo da Ana');
  await page.request.post('/api/auth/login', { data: { login: caio.user.email, senha: 'segredo123' } });
  await writeDraft(page, 'recado do Caio');

  await page.getByText('Conta', { exact: true }).click();
  await page.getByRole('button', { name: 'Contas conectadas' }).click();
  const row = page.getByRole('dialog').locator('.row').filter({ hasText: 'Ana' });
  await page.route('**/contas/desconectar', loseAnswer);
  await page.evaluate(async (piece) => (await caches.open('vorale-envios')).put(piece, new Response()), `/gravacao/${user.sub}/1/0`);
  await row.getByRole('button', { name: 'Desconectar' }).click();
  const question = page.getByRole('dialog', { name: 'Sair da conta agora?' });
  await expect(question).toContainText('A gravação se perde.');
  await question.getByRole('button', { name: 'Sair agora' }).click();
  await expect(row).toBeHidden();
  expect(await stored(page)).not.toContain('segredo da Ana');
  expect(await stored(page)).toContain('recado do Caio');
  await page.getByRole('dialog').getByRole('button', { name: 'Desconectar' }).click();
  await expect(page.getByRole('link', { name: 'Cadastre-se' })).toBeVisible();
  expect(await stored(page)).not.toContain('recado do Caio');
});

test('signing out without a connection says so and loses nothing; a lost answer still signs out', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  await writeDraft(page, 'segredo da Ana');
  const signOut = page.getByRole('button', { name: 'Sair', exact: true });
  await signOut.click();
  const question = page.getByRole('dialog', { name: 'Sair da conta agora?' });
  await expect(question).toContainText('O que você escreveu ou escolheu e ainda não enviou se perde.');
  await question.getByRole('button', { name: 'Terminar antes' }).click();
  expect(await stored(page)).toContain('segredo da Ana');
  await context.setOffline(true);
  await signOut.click();
  await question.getByRole('button', { name: 'Sair agora' }).click();
  await expect(page.getByText('você continua na conta')).toBeVisible();
  expect(await stored(page)).toContain('segredo da Ana');

  await context.setOffline(false);
  await page.route('**/sair', loseAnswer, { times: 1 });
  const cacheEmptied = page.waitForResponse('**/sair', { timeout: 10_000 });
  await signOut.click();
  await question.getByRole('button', { name: 'Sair agora' }).click();
  await cacheEmptied;
  await expect(page.getByRole('link', { name: 'Cadastre-se' })).toBeVisible();
  expect(await stored(page)).not.toContain('segredo da Ana');
});

test('signing out leaves how the app looks, and the tickets that a door has not sent yet; nothing else', async ({ someone, account }) => {
  const event = await organise(await account('Duda'));
  const [code] = await event.issue();
  const { page, context, user } = await someone('Ana');
  await context.route('**/redeem', (route) => route.fulfill({ status: 503, json: { error: 'Volte já.' } }));
  await page.goto(event.door);
  const field = page.getByRole('textbox', { name: 'Código do ingresso' });
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByText('📴 1 leitura(s) guardada(s) no aparelho.')).toBeVisible();

  await page.goto('/feira');
  const signOut = page.getByRole('button', { name: 'Sair' });
  await expect(signOut).toBeVisible();
  // As the features store them: where somebody is, what they like and order, whom they are about to ask; and what none has yet.
  await page.evaluate(() => {
    localStorage.setItem('vorale-theme', 'dark');
    for (const key of ['trazi-loc-coords', 'trazi-favoritos', 'trazi_contato_tempero-da-nair', 'vorale_sensivel', 'um-recurso-novo'])
      localStorage.setItem(key, '"segredo da Ana"');
    for (const key of ['vorale.dm.contexto', 'trazi-sacola']) sessionStorage.setItem(key, '"segredo da Ana"');
  });
  const secondTab = await context.newPage();
  await Promise.all([secondTab.waitForResponse('**/api/session'), secondTab.goto('/feira')]);
  await expect(secondTab.getByRole('button', { name: 'Sair' })).toBeVisible();
  await secondTab.evaluate(() => sessionStorage.setItem('trazi-sacola', '"segredo da Ana"'));
  await signOut.click();
  for (const tab of [page, secondTab]) {
    await expect(tab.getByRole('link', { name: 'Cadastre-se' })).toBeVisible();
    // The frame of a guest's page stands before its script has run.
    await expect(async () => {
      const left = await tab.evaluate(() => ({ ...localStorage, ...sessionStorage }));
      expect(left).toMatchObject({ 'vorale-theme': 'dark' });
      for (const own of ['segredo da Ana', user.email, user.sub]) expect(JSON.stringify(left)).not.toContain(own);
    }).toPass();
  }

  await context.unroute('**/redeem');
  await page.goto(event.door);
  await expect.poll(event.numbers).toMatchObject({ entradas: 1 });
});

// Any message on the channel makes the browser drop the pages that it keeps for going back.
test('only a change of account is announced to other pages', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const signOut = page.getByRole('button', { name: 'Sair' });
  await page.goto('/feira');
  await expect(signOut).toBeVisible();
  const listener = await context.newPage();
  await listener.goto('/redefinir');
  await listener.evaluate(`window.messages = []; new BroadcastChannel('vorale.conta').onmessage = ({ data }) => messages.push(data)`);

  await page.goto('/eventos');
  await signOut.click();
  await expect(page.getByRole('link', { name: 'Cadastre-se' })).toBeVisible(); // the page after it reports no change
  await expect.poll(() => listener.evaluate('messages')).toEqual(['']);
});

test('a kept page that missed the signing out is not shown again', async ({ someone }) => {
  const { page } = await someone('Ana');
  await page.goto('/feira');
  await expect(page.getByRole('button', { name: 'Sair' })).toBeVisible();
  await page.request.post('/sair');
  const visible = await page.evaluate(() => {
    localStorage.removeItem('vorale.membro'); // as the page that signed out does
    dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
    return document.body.checkVisibility();
  });
  expect(visible).toBe(false);
  await expect(page.getByRole('link', { name: 'Cadastre-se' })).toBeVisible();
});

test('a page whose account has left the browser does nothing in the name of the one that took over', async ({ someone, account }) => {
  const [{ page, context, user }, caio] = [await someone('Ana', { serviceWorkers: 'allow' }), await account('Caio')];
  const signIn = (login: string) => page.request.post('/api/auth/login', { data: { login, senha: 'segredo123' } });
  await signIn(caio.user.email);
  await signIn(user.email);
  await page.goto('/');
  await workerReady(page);
  await page.reload(); // now the worker keeps whose page it is
  await expect(page.locator('#user-name')).toHaveText('Ana');
  const field = page.getByLabel('Sua publicação');
  await field.fill('recado da Ana');
  const publish = page.getByRole('button', { name: 'Publicar', exact: true });
  let loads = 0;
  page.on('load', () => loads++);
  await context.route(/\/api\/session$/, (route) => route.abort(), { times: 1 });
  // In one go, or another request of the page would notice first. A new password, set elsewhere, hands the browser over just so.
  await publish.evaluate(async (button: HTMLButtonElement, sub) => {
    await fetch('/api/auth/contas/desconectar', { method: 'POST', body: JSON.stringify({ sub }) });
    button.click();
  }, user.sub);
  await expect(page.getByText('Este navegador está agora na conta de Caio.')).toBeVisible();
  expect(loads, 'however late it learns who has the browser').toBe(1);
  await expect(field).toHaveValue('');
  expect(await (await page.request.get('/api/feed?city=todas')).text()).not.toContain('recado da Ana');

  const table: [shown: string | undefined, method: string, path: string, status: number][] = [
    [user.sub, 'GET', '/api/conversations', 409],
    [user.sub, 'GET', '/api/feed?city=todas', 409],
    [user.sub, 'POST', '/api/upload', 409],
    [user.sub, 'GET', '/api/session', 200],
    ['', 'POST', '/api/posts', 409],
    ['', 'GET', '/api/feed?city=todas', 200],
    [caio.user.sub, 'GET', '/api/conversations', 200],
    [undefined, 'GET', '/api/conversations', 200],
  ];
  for (const [shown, method, path, status] of table) {
    const headers = shown === undefined ? undefined : { 'vorale-conta': shown };
    expect((await page.request.fetch(path, { method, headers })).status(), `${method} ${path} for "${shown}"`).toBe(status);
  }

  await signIn(user.email);
  await page.reload();
  await expect(field, 'what she wrote').toHaveValue('recado da Ana');
});
