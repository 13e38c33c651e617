import { randomBytes } from 'node:crypto';
import { getConnInfo } from '@hono/node-server/conninfo';
import { type Context, Hono } from 'hono';
import { ownRoute } from '../../common/routes';
import { fields, Refusal, secret, text } from '../core/fields';
import { sendMail } from '../core/mail';
import { forgetSignIns } from '../core/middleware';
import { settings } from '../core/settings';
import { Collection } from '../core/store';
import { creditInviter } from '../feed/invites';
import {
  type Account,
  accounts,
  closeDevice,
  closeSessionsOf,
  deviceOf,
  digest,
  disconnectAccount,
  newSub,
  openSession,
  switchAccount,
  userOf,
} from './accounts';
import { cityOf } from './cities';
import { checkPassword, hashPassword } from './passwords';
import { findAccount, newHandle, personalData, personalFields } from './personal';

/** A link that sets a new password once, known by the digest of its code. */
const resetLinks = new Collection<{ id: string; sub: string; until: number }>('reset-links');

/** Wrong passwords of the last moments. */
let guesses: { who: string; from?: string; at: number }[] = [];

/** Notes an attempt before it is checked: a hundred sent at once are a hundred attempts, too. */
function noteGuess(who: string, from?: string) {
  guesses = guesses.filter(({ at }) => at > Date.now() - settings.wrongPasswordWindow);
  if (guesses.filter((guess) => guess.who === who && guess.from === from).length >= settings.wrongPasswords) {
    throw new Refusal(429, 'Foram muitas senhas erradas. Espere um pouco e tente de novo, ou toque em "Esqueci minha senha".');
  }
  guesses.push({ who, from, at: Date.now() });
}

const newPassword: typeof secret = (value) => {
  const typed = secret(value);
  if (typed.length < 6) throw new Refusal(400, 'Escolha uma senha com pelo menos 6 caracteres.', { campo: 'senha' });
  return typed;
};

function sendResetLink(account: Account) {
  for (const old of resetLinks.filter(({ until }) => until < Date.now())) resetLinks.remove(old.id);
  // Anybody can ask for them, and a hundred would bury what else is in the mailbox.
  if (resetLinks.filter(({ sub }) => sub === account.id).length >= 5) return;
  const token = randomBytes(32).toString('base64url');
  resetLinks.add({ id: digest(token), sub: account.id, until: Date.now() + settings.resetLinkLife });
  sendMail(
    account.email || account.phone,
    'Crie uma senha nova na Voralê',
    `Oi, ${account.name}.

Para criar uma senha nova, abra este endereço:
${settings.address}/redefinir?token=${token}

Ele funciona uma vez, nos próximos ${settings.resetLinkLife / 60_000} minutos.
Se não foi você que pediu, é só ignorar esta mensagem: sua senha continua a mesma.`,
  );
}

/** No sign-in provider is configured here, so whoever comes by a link to one hears it on the sign-in screen. */
const noProvider = (code: string, returnTo = '/') => `/entrar?erro=${code}&returnTo=${encodeURIComponent(ownRoute(returnTo))}`;

export const authRoutes = new Hono()
  .get('/api/auth/providers', (c) => c.json({ providers: [], brenmoor: false, contato: settings.contactMail, sac: settings.supportMail }))
  .get('/auth/brenmoor/signin', (c) => c.redirect(noProvider('provedor', c.req.query('returnTo'))))
  .get('/auth/:id/start', (c) => {
    const code = c.req.param('id') === 'google' ? 'google-nao-configurado' : 'provedor';
    return c.redirect(noProvider(code, c.req.query('returnTo')));
  })

  .post('/api/auth/login', async (c) => {
    const { login, senha } = await fields(c, { login: text(254, 'O usuário'), senha: secret });
    if (!login || !senha) throw new Refusal(400, 'Informe seu usuário (ou e-mail) e sua senha.');
    const account = findAccount(login);
    const who = account?.id ?? login.toLowerCase();
    const from = getConnInfo(c).remote.address;
    noteGuess(who, from);
    const kept = account?.password ?? '';
    const right = await checkPassword(senha, kept);
    // A new password may have been set meanwhile. Not 401, which stands for a guest: the page would not read the text.
    if (!account || !right || account.password !== kept) throw new Refusal(400, 'Usuário ou senha incorretos.');
    guesses = guesses.filter((guess) => guess.who !== who || guess.from !== from);
    if (account.blocked) throw new Refusal(403, 'Esta conta está bloqueada. Escreva para a gente se achar que foi engano.');
    openSession(c, account.id);
    return c.json({ ok: true, user: userOf(account) });
  })

  .post('/api/auth/register', async (c) => {
    const { nome, cidade, username, senha, ...personal } = await fields(c, {
      nome: text(50, 'O nome'),
      cidade: text(60, 'A cidade'),
      username: text(26, 'O nome de usuário'),
      senha: newPassword,
      ...personalFields,
    });
    const name = nome.replace(/\s+/g, ' ');
    const city = cityOf(cidade);
    if (name.length < 2) throw new Refusal(400, 'Por favor, digite seu nome ou apelido (mínimo 2 letras).', { campo: 'nome' });
    if (!city) throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha uma da lista.', { campo: 'cidade' });
    const password = await hashPassword(senha);
    // Nothing is awaited from here on, so nobody else can take the same e-mail, phone or handle meanwhile.
    const account = {
      id: newSub(),
      name,
      username: newHandle(username, name),
      picture: null,
      badge: null,
      bio: '',
      city: city.slug,
      state: city.slug.slice(-2),
      ...personalData(personal),
      password,
      created_at: Date.now(),
      blocked: false,
      permissions: null,
      allowMediaDownload: true,
    };
    openSession(c, account.id); // refused where a device is full, and then there must be no account
    const newcomer = accounts.add(account);
    creditInviter(c, newcomer);
    return c.json({ ok: true, user: userOf(newcomer) });
  })

  .post('/api/auth/forgot', async (c) => {
    const { login } = await fields(c, { login: text(254, 'O usuário') });
    if (!login) throw new Refusal(400, 'Informe seu usuário ou e-mail.');
    const account = findAccount(login);
    if (account) sendResetLink(account);
    return c.json({ ok: true, mensagem: 'Se este usuário existir, o link chega em instantes.' });
  })

  .post('/api/auth/reset', async (c) => {
    const { token, senha } = await fields(c, { token: text(100, 'O código'), senha: newPassword });
    const link = resetLinks.get(digest(token));
    const account = accounts.get(link?.sub ?? '');
    if (!link || !account || link.until < Date.now()) {
      throw new Refusal(410, 'Este link já foi usado ou passou do prazo. Peça um novo em "Esqueci minha senha".');
    }
    // The account's other links go, too: one may lie in the mailbox that somebody else reads.
    for (const { id } of resetLinks.filter(({ sub }) => sub === account.id)) resetLinks.remove(id);
    accounts.change(account, { password: await hashPassword(senha) });
    closeSessionsOf(account.id);
    forgetSignIns(account.id);
    guesses = guesses.filter(({ who }) => who !== account.id);
    return c.json({ ok: true });
  })

  .get('/api/auth/contas', (c) => {
    const device = deviceOf(c);
    const contas = (device?.accounts ?? []).flatMap((sub) => {
      const account = accounts.get(sub);
      if (!account) return [];
      const { name: nome, username, picture, blocked: bloqueado } = account;
      return { sub, nome, username, picture, atual: sub === device?.current, bloqueado };
    });
    return c.json({ contas });
  })

  .post('/api/auth/contas/trocar', async (c) => {
    const { device, sub } = await connected(c);
    if (accounts.get(sub)?.blocked) throw new Refusal(403, 'Esta conta está bloqueada.');
    switchAccount(device, sub);
    return c.json({ ok: true });
  })

  .post('/api/auth/contas/desconectar', async (c) => {
    const { device, sub } = await connected(c);
    const before = device.current;
    const current = disconnectAccount(device, sub);
    if (!current) closeDevice(c);
    return c.json({ ok: true, trocou: !!current && current !== before, saiu: !current });
  })

  .post('/sair', (c) => {
    closeDevice(c);
    // Messages and pictures that were read would stay in the browser's cache for whoever has the device next.
    c.header('clear-site-data', '"cache"');
    return c.redirect('/', 303);
  });

/** The account that a request names, if it is one of those signed in on the device that asks. */
async function connected(c: Context) {
  const { sub } = await fields(c, { sub: text(60, 'A conta') });
  const device = deviceOf(c);
  if (!device?.accounts.includes(sub)) throw new Refusal(404, 'Esta conta não está mais conectada neste aparelho. Entre com a senha dela.');
  return { device, sub };
}
