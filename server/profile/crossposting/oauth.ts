import { randomBytes } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import { anybody, currentUser } from '../../accounts/access';
import { settings } from '../../core/settings';
import { transaction } from '../../core/write';
import { MASTODON_RETURN, missingSettings } from './connectors';
import { storeToken, testToken } from './credentials';

const SCOPES = 'read:accounts write:statuses write:media';
const STATE_COOKIE = 'vorale_oauth';
const LOGIN_TIME_S = 600;

/** Back to the channel's page, which says what came of the login. */
function goBack(c: Context, conexao: 'ok' | 'erro', motivo = '') {
  const query = new URLSearchParams({ conexao, rede: 'mastodon', ...(motivo && { motivo }) });
  return c.redirect(`/transposicao?${query}`);
}

/** The login that this browser began, and for which account; a forged return has none. */
function takeState(c: Context) {
  const begun = getCookie(c, STATE_COOKIE) ?? '';
  deleteCookie(c, STATE_COOKIE, { path: '/api/transposicao/oauth' });
  return begun;
}

// Whole pages go here and not requests, so a guest is sent back with a reason in place of a 401.
export const oauthRoutes = new Hono()
  .get('/api/transposicao/oauth/mastodon/iniciar', anybody, (c) => {
    const me = currentUser(c);
    if (!me) return goBack(c, 'erro', 'sessao');
    if (missingSettings().length) return goBack(c, 'erro', 'sem_app');
    const state = `${me.id}.${randomBytes(24).toString('base64url')}`;
    const secure = settings.address.startsWith('https:');
    setCookie(c, STATE_COOKIE, state, { path: '/api/transposicao/oauth', httpOnly: true, sameSite: 'Lax', secure, maxAge: LOGIN_TIME_S });
    const query = { response_type: 'code', client_id: settings.mastodonClientId, redirect_uri: MASTODON_RETURN, scope: SCOPES, state };
    return c.redirect(`${settings.mastodonServer}/oauth/authorize?${new URLSearchParams(query)}`);
  })

  .get('/api/transposicao/oauth/mastodon/retorno', anybody, async (c) => {
    const begun = takeState(c);
    const me = currentUser(c);
    if (!me || !begun.startsWith(`${me.id}.`) || begun !== c.req.query('state')) return goBack(c, 'erro', 'sessao');
    const code = c.req.query('code');
    if (!code) return goBack(c, 'erro', 'cancelado');
    const token = await redeemCode(code).catch(() => undefined);
    if (!token) return goBack(c, 'erro', 'recusado');
    const test = await testToken('mastodon', token);
    transaction(() => storeToken(me, 'mastodon', token, 'oauth', test));
    return goBack(c, 'ok');
  });

async function redeemCode(code: string): Promise<string | undefined> {
  const reply = await fetch(`${settings.mastodonServer}/oauth/token`, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      code,
      client_id: settings.mastodonClientId,
      client_secret: settings.mastodonClientSecret,
      redirect_uri: MASTODON_RETURN,
      scope: SCOPES,
    }),
    redirect: 'error',
    signal: AbortSignal.timeout(20_000),
  });
  const { access_token } = (await reply.json()) as { access_token?: string };
  return reply.ok ? access_token : undefined;
}
