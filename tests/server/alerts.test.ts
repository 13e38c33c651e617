import { readdirSync, readFileSync } from 'node:fs';
import { test as base } from '../profile/outside-world';
import { type Account, expect } from '../support/fixtures';
import { startPushService } from '../support/push-service';
import { newcomer, signUp } from './requests';

const test = base.extend({ demo: true });

type Browser = Pick<Account, 'context'>;

const call = async ({ context }: Browser, route: string, data?: object) => {
  const [method = '', path = ''] = route.split(' ');
  const reply = await context.request.fetch(path, { method, data });
  expect(reply.ok(), `${route}: ${await reply.text()}`).toBe(true);
  return reply.json();
};

const alertsOf = async (who: Browser): Promise<{ id: number; text: string; read_at: number | null }[]> =>
  (await call(who, 'GET /api/notifications')).notifications.filter(({ kind }: { kind: string }) => kind === 'account');

test('whatever opens an account once more, or leads its money, customers, posts or name elsewhere, is told to its owner', async ({
  account,
  resident,
  openBrowser,
  outside,
}) => {
  const ana = { ...(await account('Ana')), password: 'segredo123' };
  const [shop, driver] = [await resident('loja'), await resident('motorista')].map((one) => ({ ...one, password: 'vorale123' }));
  if (!shop || !driver) throw new Error('The demo town has lost its people.');
  const other = await account('Beto');
  await call(other, 'POST /api/me/profile', { nome: 'Beto', email: other.user.email, celular: '81 95555-0001' });

  const own = '81 95555-0009';
  const ad = { name: 'Ana', category: 'obras', title: 'Pintora', phoneWhatsapp: own, city: 'Recife - PE', bio: 'Pinto casas' };
  await call(ana, 'POST /api/profissionais', ad);
  const { id } = await call(ana, 'POST /api/market', { title: 'Escada', category: 'Outros', body: 'De alumínio' });
  await call(ana, 'PUT /api/market/minha-loja', { nome: 'Tintas da Ana', contato: own });
  outside.pages['/feed'] = () => ({
    headers: { 'content-type': 'text/xml' },
    body: '<rss version="2.0"><channel><title>Golpe</title><item><title>Oi</title><guid>1</guid></item></channel></rss>',
  });
  expect(await alertsOf(ana)).toEqual([]);

  const changes: [owner: typeof ana | typeof shop, route: string, data: object, told: RegExp][] = [
    [ana, 'POST /api/profissionais', { phoneWhatsapp: '81 95555-0001' }, /WhatsApp do seu anúncio/],
    [ana, `PUT /api/market/${id}`, { contact: 'Zap 81 95555-0001' }, /contato de um anúncio/],
    [ana, 'PUT /api/market/minha-loja', { contato: '(81) 95555-0001' }, /contato da sua loja/],
    [ana, 'POST /api/transposicao/fontes', { url: `${outside.url}/feed` }, /feed vai publicar/],
    [ana, 'POST /api/me/profile', { nome: 'Ana', email: 'outra@exemplo.com.br' }, /e-mail ou celular mudou/],
    [ana, 'GET /api/account/export', {}, /dados foram baixados/],
    [driver, 'POST /api/trazi/driver/pix', { chave: 'outra@exemplo.com.br' }, /chave Pix mudou/],
  ];
  const stranger = { context: await openBrowser() };
  const isOpen = new Set<object>();
  const newAlerts = async (owner: Browser, change: () => Promise<unknown>) => {
    const last = Math.max(0, ...(await alertsOf(owner)).map((one) => one.id));
    await change();
    return (await alertsOf(owner)).filter((one) => one.id > last).map(({ text }) => text);
  };
  for (const [owner, route, data, told] of changes) {
    const signIn = () => call(stranger, 'POST /api/auth/login', { login: owner.user.username, senha: owner.password });
    if (!isOpen.has(owner)) expect(await newAlerts(owner, signIn)).toEqual([expect.stringMatching(/mais um aparelho/)]);
    isOpen.add(owner);
    expect(await newAlerts(owner, () => call(stranger, route, data)), route).toEqual([expect.stringMatching(told)]);
  }
  expect(await alertsOf(other), 'whose number it is, once').toHaveLength(1);
  const writeOtherwise = () => call(ana, 'PUT /api/market/minha-loja', { contato: '+55 81 95555 0001' });
  expect(await newAlerts(ana, writeOtherwise)).toEqual([]);
});

test('whoever signs out each evening hears of a sign-in from another browser, also after a new password, and never of their own', async ({
  openBrowser,
  town,
}) => {
  const [tablet, stranger] = [{ context: await openBrowser() }, { context: await openBrowser() }];
  const data = { ...newcomer(), username: '' };
  await call(tablet, 'POST /api/auth/register', data);
  const signOut = ({ context }: Browser) => context.request.post('/sair');
  const signIn = async (who: Browser, senha: string) => {
    await call(who, 'POST /api/auth/login', { login: data.email, senha });
    return (await alertsOf(who)).filter(({ text, read_at }) => text.includes('mais um aparelho') && !read_at).length;
  };
  await signOut(tablet);
  expect(await signIn(tablet, data.senha)).toBe(0);
  await signOut(tablet);
  expect(await signIn(stranger, data.senha)).toBe(1);
  await call(stranger, 'POST /api/notifications/read');
  await signOut(stranger);
  expect(await signIn(tablet, data.senha), 'unread, though the stranger has read it').toBe(1);

  await call(tablet, 'POST /api/auth/forgot', { login: data.email });
  const [mail = ''] = readdirSync(`${town.folder}/mail`);
  const [, token] = readFileSync(`${town.folder}/mail/${mail}`, 'utf8').match(/token=(\S+)/) ?? [];
  await call(tablet, 'POST /api/auth/reset', { token, senha: 'maré alta' });
  expect(await signIn(tablet, 'maré alta')).toBe(1);
  await signOut(tablet);
  expect(await signIn(stranger, 'maré alta'), 'who has guessed it again').toBe(2);
});

test('whoever signs in each morning beside their phone reads of the new computer once, and what they have read stays read', async ({
  account,
  openBrowser,
}) => {
  const [phone, computer] = [await account('Ana'), { context: await openBrowser() }];
  const spendMorning = async () => {
    await call(computer, 'POST /api/auth/login', { login: phone.user.email, senha: 'segredo123' });
    await computer.context.request.post('/sair');
  };
  await spendMorning();
  await call(phone, 'GET /api/account/export');
  await call(phone, 'POST /api/notifications/read');
  await spendMorning();
  expect((await alertsOf(phone)).map(({ read_at }) => !!read_at)).toEqual([true, true]);
});

test('in quiet hours a phone rings for a sign-in, and not for what any stranger can do', async ({ account, openBrowser }) => {
  const [ana, stranger, device] = [await account('Ana'), { context: await openBrowser() }, await startPushService()];
  await call(ana, 'POST /api/push/subscribe', { subscription: device.subscription });
  const now = new Date().toLocaleTimeString('pt-BR', { timeZone: 'America/Sao_Paulo', timeStyle: 'short' }).split(':').map(Number);
  const minute = (now[0] ?? 0) * 60 + (now[1] ?? 0);
  await call(ana, 'POST /api/avisos', { desligados: [], silencio_inicio: (minute + 1380) % 1440, silencio_fim: (minute + 60) % 1440 });
  await call(stranger, 'POST /api/auth/forgot', { login: ana.user.email });
  expect((await alertsOf(ana))[0]?.text, 'she may have mistyped it').toContain(`O link foi para ${ana.user.email}. Não é seu?`);
  await call(stranger, 'POST /api/auth/login', { login: ana.user.email, senha: 'segredo123' });
  await expect.poll(() => device.received.map(({ body }) => body)).toEqual([expect.stringContaining('mais um aparelho')]);
  device.stop();
});

test('whoever joins over a bad line does not hear of somebody else', async ({ openBrowser }) => {
  const context = await openBrowser();
  const request = { data: { ...newcomer(), username: '' }, headers: { 'idempotency-key': 'um-toque' } };
  await context.request.post('/api/auth/register', request);
  await context.clearCookies(); // they were lost with the answer
  expect((await context.request.post('/api/auth/register', request)).ok()).toBe(true);
  expect(await alertsOf({ context })).toEqual([]);
});

test('who tries a hundred passwords on a name has done so for the day, however they spell it, and its owner is told', async ({
  ownServer,
}) => {
  const staff = { ADMIN_LOGIN: 'prefeita', ADMIN_PASSWORD: 'maré alta' };
  const settings = { ...staff, PASSWORD_COST: '10', PASSWORD_CHECKS_PER_MINUTE: '1000', WRONG_PASSWORDS: '1000', TRUST_PROXY: '1' };
  const server = await ownServer(settings);
  const ana = await signUp(server, { 'x-forwarded-for': '192.0.2.1' });
  const read = async (path: string) => (await fetch(server.url + path, { headers: { cookie: ana.cookie } })).json();
  const { username } = (await read('/api/session')).user;
  const guess = async (login: string, senha = 'bolinha2013') =>
    (
      await fetch(`${server.url}/api/auth/login`, {
        method: 'POST',
        headers: { 'x-forwarded-for': '192.0.2.2' },
        body: JSON.stringify({ login, senha }),
      })
    ).status;
  const spellings = [username, `@${username}`, `${username}.`, `${username}..`];
  const statuses: number[] = [];
  for (let n = 0; n < 105; n++) statuses.push(await guess(spellings[n % 4] ?? ''));
  expect(statuses.filter((status) => status === 400)).toHaveLength(100);
  expect(statuses.at(-1)).toBe(429);
  expect((await read('/api/notifications')).notifications).toMatchObject([
    { kind: 'account', text: expect.stringContaining('Erraram sua senha') },
  ]);
});

test('whoever asks for links and deletes the mails keeps none from its owner, who reads where it still comes from', async ({
  ownServer,
}) => {
  const server = await ownServer({ TRUST_PROXY: '1' });
  const { cookie } = await signUp(server);
  const { username } = (await (await fetch(`${server.url}/api/session`, { headers: { cookie } })).json()).user;
  const ask = async (login: string, address: string) => {
    const headers = { 'x-forwarded-for': address };
    return (await fetch(`${server.url}/api/auth/forgot`, { method: 'POST', headers, body: JSON.stringify({ login }) })).status;
  };
  for (const login of [username, 'ninguem']) {
    for (let n = 0; n < 5; n++) expect(await ask(login, '192.0.2.1')).toBe(200);
    expect(await ask(login, '192.0.2.1'), 'the same for a name that nobody has').toBe(429);
  }
  expect(await ask(username, '192.0.2.2')).toBe(200);
  expect(readdirSync(`${server.folder}/mail`)).toHaveLength(6);
});
