import { Hono } from 'hono';
import type { AcessoStaff } from '../../../client/admin/records';
import { HOUR_MS } from '../../../common/time';
import { anybody, currentUser, requireUser, staff } from '../../accounts/access';
import { clearGuesses, findByPassword } from '../../accounts/attempts';
import { isStaffSession, openStaffSession } from '../../accounts/sessions';
import { roleOf } from '../../accounts/staff';
import { Refusal } from '../../core/errors';
import { readBody, secret, text } from '../../core/validate';
import { write } from '../../core/write';
import { rateLimiter } from '../../requests/limits';
import { sendDocument } from '../../requests/pages';
import { needsCode, useCode } from './codes';

/** Whoever knows the password can ask from ever new addresses, and has a million codes to try. */
const admitCode = rateLimiter(20, HOUR_MS);

export const staffSigninRoutes = new Hono()
  /** One address for both: whoever has signed in to the panel finds the panel there. */
  .get('/admin', anybody, (c) => {
    const account = currentUser(c);
    return sendDocument(c, account && roleOf(account.id) && isStaffSession(c) ? 'painel' : 'entrar-painel');
  })

  .get('/api/admin/login-meta', anybody, (c) => c.json({ totp: needsCode }))

  .post('/api/admin/login', anybody, async (c) => {
    const { login, senha, codigo } = await readBody(c, { login: text(254, 'O usuário'), senha: secret, codigo: text(6, 'O código') });
    const account = await findByPassword(c, login, senha);
    return write(c, () => {
      // The same words for every reason, a member's right password included: they say nothing about who works here.
      if (!account || account.blocked || !roleOf(account.id))
        throw new Refusal(400, 'Usuário ou senha inválidos. Não entra mais? Peça uma senha nova a quem administra a rede.');
      if (needsCode && !admitCode(account.id)) {
        const esperar = Math.ceil(admitCode.msLeft() / 1000);
        throw new Refusal(429, `Foram muitos códigos em pouco tempo. Tente de novo em ${Math.ceil(esperar / 60)} min.`, { esperar });
      }
      if (!useCode(codigo)) throw new Refusal(400, 'Este código não vale. Digite o que o app mostra agora.');
      clearGuesses(c, login);
      openStaffSession(c, account.id);
    });
  })

  .get('/api/admin/eu', staff(), (c) => {
    const { id: sub, name: nome } = requireUser(c);
    const { nome: cargo = '', nivel = 0, permissoes = [] } = roleOf(sub) ?? {};
    return c.json<AcessoStaff>({ sub, nome, cargo, nivel, permissoes });
  });
