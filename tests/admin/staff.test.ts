import { TOTP } from 'otpauth';
import type { StaffRole } from '../../server/accounts/staff';
import { importServer } from '../server/in-process';
import { newcomer } from '../server/requests';
import { expect, type Person, test } from '../support/fixtures';
import { startPushService } from '../support/push-service';

test.use({ demo: true });

const ROLES: Record<string, StaffRole> = {
  suporte: 'suporte',
  moderador: 'moderador',
  gerente: 'gerente',
  admin: 'administrador',
};

const call = async ({ context }: Pick<Person, 'context'>, path: string, data?: object) => {
  const reply = await (data ? context.request.post(path, { data }) : context.request.get(path));
  return { status: reply.status(), ...(await reply.json().catch(() => ({}))) };
};

/** Puts the password of the demo town, unless told otherwise, into the form of the open sign-in page. */
const signIn = async ({ page }: Pick<Person, 'page'>, login: string, password = 'vorale123') => {
  await page.getByLabel('Usuário ou e-mail').fill(login);
  await page.getByLabel('Senha', { exact: true }).fill(password);
  await page.getByRole('button', { name: 'Entrar no painel' }).click();
};

test('every call of the staff answers the roles that may use it, and no other', async ({ staff, town }) => {
  const { routeTable } = await importServer();
  const { roles, TOP_LEVEL } = await import('../../server/accounts/staff');
  const calls = [...routeTable].filter(([, access]) => access.startsWith('staff:'));
  expect(calls.length).toBeGreaterThan(0);
  for (const [handle, role] of Object.entries(ROLES)) {
    const { context } = await staff(handle);
    const { nivel, permissoes } = roles[role];
    for (const [route, access] of calls) {
      const [method = '', path = ''] = route.split(' ');
      const permission = access.slice('staff:'.length);
      const changesStaff = method !== 'GET' && path.startsWith('/api/admin/equipe');
      const isAllowed = (!permission || permissoes.some((own) => own === permission)) && (!changesStaff || nivel >= TOP_LEVEL);
      const address = town.url + path.replace(/:\w+(\{[^}]*\})?/g, '0'); // names no row: what may be done changes nothing
      const reply = await context.request.fetch(address, { method, data: method === 'GET' ? undefined : {} });
      expect.soft(reply.status() === 403, `${route} as ${handle}: ${reply.status()}`).toBe(!isAllowed);
      expect.soft(reply.status(), `${route} as ${handle}`).not.toBe(401);
    }
  }
});

test('the panel opens for its staff alone, and closes at once for who is sent away', async ({ guest, resident, staff }) => {
  const visitor = await guest();
  const { page } = visitor;
  await page.goto('/admin');
  await page.getByRole('button', { name: 'Entrar no painel' }).click();
  await expect(page.getByRole('alert')).toHaveText('Informe o usuário ou e-mail.');
  // A proxy whose server is starting anew knows nothing of passwords.
  await page.route('**/api/admin/login', (route) => route.fulfill({ status: 502 }), { times: 1 });
  await signIn(visitor, 'gerente');
  await expect(page.getByRole('alert')).toContainText('Não consegui falar com o servidor.');
  await expect(page.getByLabel('Senha', { exact: true })).toHaveValue('vorale123');
  // A member's right password, a wrong one and no account at all: nobody learns who works here.
  for (const [login, password] of [['marina'], ['gerente', 'errada'], ['ninguem']] as const) {
    await signIn(visitor, login, password);
    await expect(page.getByRole('alert')).toHaveText(/^Usuário ou senha inválidos\. Não entra mais\?.* a quem administra a rede\.$/);
    await expect(page.getByLabel('Senha', { exact: true })).toHaveValue('');
  }
  await signIn(visitor, 'gerente');
  await expect(page.locator('#adm-quem')).toHaveText('Otávio Lins · Gerente · nível 80');
  await expect(page.getByRole('tab', { name: 'Equipe' })).toBeVisible();
  await expect(page.getByRole('tab', { name: 'Preços' })).toBeHidden();

  // Who is signed in to the network alone has the door before them, too.
  const atHome = await resident('gerente');
  expect((await call(atHome, '/api/admin/eu')).status).toBe(401);

  const admin = await staff('admin');
  await admin.page.goto('/admin');
  await admin.page.getByRole('tab', { name: 'Equipe' }).click();
  const row = admin.page.getByRole('row', { name: 'Otávio Lins' });
  await row.getByRole('button', { name: 'Desativar' }).click();
  await admin.page.getByRole('dialog').getByRole('button', { name: 'Desativar' }).click();
  await expect(row).toContainText('desativado');
  await page.getByRole('tab', { name: 'Equipe' }).click();
  await expect(page.getByRole('heading', { name: 'Entrar no painel' })).toBeVisible();
  expect((await call(visitor, '/api/session')).user, 'still in the network').toMatchObject({ username: 'gerente' });
});

test('whoever leaves the staff gives back a name like the network, and speaks no more in its own', async ({
  staff,
  resident,
  changeTown,
}) => {
  await changeTown(`UPDATE accounts SET name = 'Suporte Voralê', username = 'vorale_suporte' WHERE username = 'suporte';
    INSERT INTO staff_members (account_sub, role, created_at) SELECT id, 'administrador', 0 FROM accounts WHERE official`);
  const [admin, leaving] = [await staff('admin'), await staff('vorale_suporte')];

  expect(await call(admin, `/api/admin/equipe/${leaving.user.sub}`, { ativo: false })).toMatchObject({
    usuario: expect.stringMatching(/^vizinho/),
  });
  const { user } = await call(leaving, '/api/session');
  expect(user).toMatchObject({ name: user.username, username: expect.stringMatching(/^vizinho/) });
  expect((await call(leaving, '/api/notifications')).notifications[0]).toMatchObject({ kind: 'renamed', actor_name: 'Voralê' });

  const colleague = await resident('vorale');
  const { equipe } = await call(admin, '/api/admin/equipe?q=vorale');
  const [network] = equipe.filter(({ name }: { name: string }) => name === 'Voralê');
  expect(await call(admin, `/api/admin/equipe/${network.sub}`, { ativo: false })).toMatchObject({ ok: true });
  const { notifications } = await call(leaving, '/api/notifications');
  expect(notifications[0], 'the network still speaks under its name').toMatchObject({ kind: 'renamed', actor_name: 'Voralê' });
  expect((await call(colleague, '/api/session')).user).toBeNull();
  expect((await call(colleague, '/api/auth/login', { login: 'vorale', senha: 'vorale123' })).status).toBe(403);
});

test('whoever is dismissed works on under no colleague’s name, and who decides it or is left alone is not locked out', async ({
  staff,
  guest,
}) => {
  const [admin, leaving] = [await staff('admin'), await staff('gerente')];
  const member = (sub: string) => `/api/admin/equipe/${sub}`;
  const signInAs = async (login: string, senha = 'dada por outra') =>
    (await call(await guest(), '/api/admin/login', { login, senha, codigo: '' })).status;
  const [moderator, support] = [await staff('moderador'), await staff('suporte')];
  for (const { user } of [leaving, moderator]) await call(admin, member(user.sub), { cargo: 'administrador' });
  const disguised = await guest();
  await call(leaving, member(moderator.user.sub), { senha: 'dada por outra' });
  await call(disguised, '/api/admin/login', { login: 'moderador', senha: 'dada por outra', codigo: '' });
  for (const { user } of [support, admin]) await call(disguised, member(user.sub), { senha: 'dada por outra' });
  await call(admin, '/api/admin/login', { login: 'admin', senha: 'dada por outra', codigo: '' });
  await call(admin, member(support.user.sub), { ativo: false }); // and comes back under another handle

  const { page } = admin;
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Equipe' }).click();
  await page.getByRole('row', { name: 'Otávio Lins' }).getByRole('button', { name: 'Desativar' }).click();
  await expect(page.getByRole('dialog')).toContainText(/Dê uma nova a @\w+, @moderador\./);
  await page.getByRole('dialog').getByRole('button', { name: 'Desativar' }).click();
  await expect(page.getByText('Conta desativada')).toBeVisible();
  expect((await call(disguised, '/api/session')).user).toBeNull();
  expect((await call(admin, member(support.user.sub), { ativo: true })).status).toBe(200);
  expect(await Promise.all(['moderador', support.user.email, 'admin'].map((login) => signInAs(login)))).toEqual([400, 400, 200]);
  const told = JSON.stringify(await call(admin, '/api/notifications'));
  for (const text of ['Crie agora uma que só você conheça', 'Quem não entra mais precisa de uma nova']) expect(told).toContain(text);

  // Chosen by themselves, it stays, whoever goes.
  await call(admin, member(admin.user.sub), { senha: 'escolhida por mim' });
  await call(admin, member(moderator.user.sub), { senha: 'dada de novo' });
  expect(await signInAs('moderador', 'dada de novo')).toBe(200);
  expect((await call(admin, member(leaving.user.sub), { ativo: true })).status).toBe(200);
  expect((await call(admin, member(leaving.user.sub), { ativo: false })).status).toBe(200);
  expect(await signInAs('moderador', 'dada de novo')).toBe(200);
  expect((await admin.context.request.delete('/api/account')).status()).toBe(200);
  expect(await signInAs('moderador', 'dada de novo'), 'the last administrator').toBe(200);
});

test('whoever has another account on the device does not open the panel with a tap', async ({ staff, account }) => {
  const [moderator, child] = [await staff('moderador'), await account('Filho')];
  const eu = async () => (await call(moderator, '/api/admin/eu')).status;
  expect(await eu()).toBe(200);
  await call(moderator, '/api/auth/login', { login: child.user.email, senha: 'segredo123' });
  expect((await call(moderator, '/api/auth/contas/trocar', { sub: moderator.user.sub })).status).toBe(200);
  expect(await eu()).toBe(401);
});

test('whoever works or worked here can be reached elsewhere, administrators only by the panel', async ({ staff }) => {
  const [admin, moderator, former] = [await staff('admin'), await staff('moderador'), await staff('suporte')];
  await call(admin, `/api/admin/equipe/${former.user.sub}`, { ativo: false });
  const table: [Person, changes: object, status: number][] = [
    [moderator, { email: 'nova@exemplo.com.br' }, 200],
    [former, { email: 'de.casa@exemplo.com.br' }, 200],
    [admin, { email: admin.user.email, celular: '81 99999-0777' }, 200],
    [admin, { email: 'estranho@exemplo.com.br' }, 403],
  ];
  for (const [who, changes, status] of table)
    expect((await call(who, '/api/me/profile', { nome: who.user.name, ...changes })).status, JSON.stringify(changes)).toBe(status);
});

test('a tab that could not be read says so, and the next try brings it', async ({ staff }) => {
  const { page } = await staff('admin');
  await page.route('**/api/admin/brands', (route) => route.abort());
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Marcas' }).click();
  const retry = page.getByRole('button', { name: 'Tentar de novo' });
  await expect(retry).toBeVisible();
  await page.unroute('**/api/admin/brands');
  await retry.click();
  await expect(page.getByRole('row', { name: 'Livraria da Ponte' })).toBeVisible();
  await expect(retry).toBeHidden();
});

test('nobody raises themselves or leaves the town without an administrator, and administrators can stop each other', async ({ staff }) => {
  const [admin, manager] = [await staff('admin'), await staff('gerente')];
  const member = (sub: string) => `/api/admin/equipe/${sub}`;
  expect((await call(manager, member(manager.user.sub), { cargo: 'administrador' })).status).toBe(403);

  const account = { nome: 'Rui', usuario: 'rui', email: '', senha: ' com espaço ', cargo: 'administrador' };
  expect(await call(admin, '/api/admin/equipe', account)).toMatchObject({ status: 200, usuario: 'rui', cargo: 'Administrador' });
  const { equipe } = await call(admin, '/api/admin/equipe?q=rui');
  for (const change of [{ senha: 'outra-senha' }, { ativo: false }, { cargo: 'suporte' }])
    expect((await call(admin, member(equipe[0].sub), change)).status, JSON.stringify(change)).toBe(200);
  expect((await call(admin, member(admin.user.sub), { cargo: 'suporte' })).status, 'oneself').toBe(409);

  const page = await admin.context.newPage();
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Equipe' }).click();
  const role = page.getByLabel('Prioridade de Otávio Lins');
  for (const cargo of ['administrador', 'gerente']) {
    await role.selectOption(cargo);
    await expect(page.getByRole('status')).toHaveText('Prioridade atualizada.');
    await expect(role).toHaveValue(cargo);
  }
  await page.getByRole('row', { name: 'Otávio Lins' }).getByRole('button', { name: 'Nova senha' }).click();
  await page.getByRole('button', { name: 'Salvar senha' }).click(); // without one it goes on asking
  const password = page.getByRole('textbox', { name: 'Nova senha' });
  await password.fill('gerente2026');
  await page.getByRole('button', { name: 'Salvar senha' }).click();
  await expect(page.getByRole('alert')).toContainText('fácil de adivinhar');
  await expect(password).toHaveValue('gerente2026');
  await password.fill(' nova com espaço ');
  await page.getByRole('button', { name: 'Salvar senha' }).click();
  await expect(page.getByRole('status')).toHaveText('Senha trocada.');
  expect((await call(manager, '/api/admin/eu')).status, 'signed out with the old password').toBe(401);
  const login = (senha: string) => call(manager, '/api/admin/login', { login: 'gerente', senha, codigo: '' });
  expect((await login('nova com espaço')).status).toBe(400);
  expect((await login(' nova com espaço ')).status, 'exactly as it was typed').toBe(200);

  const own = { usuario: 'admin', email: 'admin@vorale.example', senhaAtual: 'errada', novaSenha: '' };
  expect(await call(admin, '/api/admin/acesso', own)).toMatchObject({ status: 400, error: 'A senha atual não confere.' });
  const kept = { ...own, senhaAtual: 'vorale123', novaSenha: 'segredo-novo' };
  expect((await call(admin, '/api/admin/acesso', kept)).status).toBe(200);
  expect((await call(admin, '/api/admin/eu')).status, 'this device stays signed in').toBe(200);
});

test('what is decided again after a lost answer takes effect again', async ({ staff }) => {
  const { page } = await staff('admin');
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Equipe' }).click();
  const row = page.getByRole('row', { name: 'Otávio Lins' });
  await page.route(
    '**/api/admin/equipe/*',
    async (route) => {
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  const deactivate = async () => {
    await row.getByRole('button', { name: 'Desativar' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Desativar' }).click();
  };
  await deactivate();
  await expect(page.getByRole('status')).toContainText('Sem conexão');
  await page.getByRole('button', { name: 'Atualizar' }).click();
  await row.getByRole('button', { name: 'Reativar' }).click();
  await deactivate();
  await expect(row).toContainText('desativado');
});

test('a reload takes back neither what was done nor what is being typed, and a late list is not shown', async ({ staff }) => {
  const { page } = await staff('admin');
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Equipe' }).click();
  await page.getByText('Criar conta da equipe').click();
  await page.getByRole('textbox', { name: 'Nome' }).fill('Rui');
  await page.getByRole('textbox', { name: 'Usuário' }).fill('rui');
  await page.getByRole('textbox', { name: 'Senha inicial' }).fill('segredo123');
  await page.route('**/api/admin/equipe?*', (route) => route.abort());
  await page.getByRole('button', { name: 'Criar conta' }).click();
  await expect(page.locator('#panel-equipe .retry')).toBeVisible();
  await expect(page.locator('.toast')).toContainText('Conta criada: @rui');
  await page.unroute('**/api/admin/equipe?*');

  const search = page.getByRole('searchbox', { name: 'Buscar na equipe' });
  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/api/admin/equipe?q=ot&*', async (route) => {
    await held;
    await route.continue();
  });
  const first = page.waitForRequest('**/api/admin/equipe?q=ot&*');
  await search.fill('ot');
  const reply = (await first).response();
  await search.fill('iara');
  const found = page.locator('#equipe-box tbody tr');
  await expect(found).toHaveCount(1);
  await expect(found).toContainText('Iara');
  answer();
  await (await reply)?.finished();
  await page.evaluate(() => fetch('/api/session')); // answered after it, so the page has read the other by then
  await expect(found).toContainText('Iara');

  await page.getByRole('tab', { name: 'Acesso' }).click();
  const mail = page.getByRole('textbox', { name: 'E-mail' });
  await expect(mail).toHaveValue('admin@vorale.example');
  await mail.fill('nova@vorale.example');
  await page.getByRole('button', { name: 'Atualizar' }).click();
  await expect(page.locator('.toast').last()).toContainText('Dados atualizados.');
  await expect(mail).toHaveValue('nova@vorale.example');
  await page.getByLabel('Senha atual').fill('vorale123');
  await page.getByRole('button', { name: 'Salvar acesso' }).click();
  await expect(page.getByText('Acesso atualizado.')).toBeVisible();
  await expect(mail).toHaveValue('nova@vorale.example');
  await expect(page.getByLabel('Senha atual')).toHaveValue('');
});

test('a new town names its first administrator by its settings, and a code opens the panel once', async ({ ownServer, browser }) => {
  const secret = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  const settings = {
    ...{ ADMIN_LOGIN: 'prefeita', ADMIN_PASSWORD: 'maré alta', ADMIN_EMAILS: 'sac@exemplo.com.br' },
    ...{ STAFF_TOTP_SECRET: secret, WRONG_PASSWORDS: '3', TRUST_PROXY: '1' },
  };
  const { url } = await ownServer(settings);
  const context = await browser.newContext({ baseURL: url });
  const page = await context.newPage();
  const code = new TOTP({ secret }).generate();
  const open = async (typed: string) => {
    await page.goto('/admin');
    await page.getByLabel('Código de verificação').fill(typed);
    await signIn({ page }, 'prefeita', 'maré alta');
  };
  await page.route('**/api/admin/login', (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await open(`${code.slice(0, 3)} ${code.slice(3)}`);
  await expect(page.getByRole('alert')).toContainText('Não consegui falar com o servidor.');
  await context.clearCookies(); // lost with the answer
  await page.getByRole('button', { name: 'Entrar no painel' }).click();
  await expect(page.locator('#adm-quem')).toContainText('Administrador · nível 100');
  expect((await context.request.delete('/api/account')).status(), 'the last administrator leaves').toBe(409);
  const second = { nome: 'Vice', usuario: 'vice', email: 'vice@exemplo.com.br', senha: 'maré alta', cargo: 'administrador' };
  expect((await context.request.post('/api/admin/equipe', { data: second })).ok()).toBe(true);
  expect((await context.request.delete('/api/account')).status(), 'the account by which people reach the network leaves').toBe(409);
  const contact = { nome: 'Prefeita', email: 'outra@exemplo.com.br' };
  expect((await context.request.post('/api/me/profile', { data: contact })).status(), 'without the password').toBe(403);

  await page.goto('about:blank'); // the panel would go to its sign-in by itself
  await context.clearCookies();
  await open(code);
  await expect(page.getByRole('alert')).toContainText('Este código não vale');
  for (let guess = 1; guess < 3; guess++) {
    await signIn({ page }, 'prefeita', 'errada');
    await expect(page.getByRole('alert')).toContainText('Usuário ou senha inválidos.');
  }
  await signIn({ page }, 'prefeita', 'errada');
  await expect(page.getByRole('button', { name: /^Aguarde \d+s$/ })).toBeDisabled();
  await context.close();

  const guessCode = async (index: number) => {
    const headers = { 'x-forwarded-for': `192.0.2.${index}` };
    const body = JSON.stringify({ login: 'prefeita', senha: 'maré alta', codigo: '000000' });
    return (await fetch(`${url}/api/admin/login`, { method: 'POST', headers, body })).status;
  };
  const guesses = await Promise.all(Array.from({ length: 30 }, (_, index) => guessCode(index)));
  expect(guesses.filter((status) => status === 429).length, 'codes from ever new addresses').toBeGreaterThanOrEqual(10);
  const impostor = JSON.stringify({ ...newcomer(), email: 'SAC@exemplo.com.br' });
  const signUp = await fetch(`${url}/api/auth/register`, { method: 'POST', body: impostor });
  expect(signUp.status, 'the staff would answer for a stranger').toBe(409);

  await ownServer({ ...settings, ADMIN_LOGIN: 'prefeita@exemplo.com.br' }); // no user name: the town starts without an administrator
});

test('a browser that signs in once more, or to the panel, goes on getting its pushes', async ({ account, staff }) => {
  const [admin, beto, device] = [await staff('admin'), await account('Beto'), await startPushService()];
  const { request } = admin.context;
  expect((await request.post('/api/push/subscribe', { data: { subscription: device.subscription } })).ok()).toBe(true);
  const data = { login: 'admin', senha: 'vorale123', codigo: '' };
  for (const path of ['/api/admin/login', '/api/auth/login']) {
    expect((await request.post(path, { data })).ok()).toBe(true);
    expect((await request.get('/api/admin/eu')).ok()).toBe(true);
  }
  await beto.context.request.post(`/api/users/${admin.user.sub}/follow`);
  await expect.poll(() => device.received).toHaveLength(1);
  device.stop();
});
