import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { TrCredencial } from '../../../client/profile/records';
import { member, requireUser } from '../../accounts/access';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { oneOf, readBody, secret } from '../../core/validate';
import { transaction, writeState } from '../../core/write';
import { connectChannel } from './destinations';
import { type NetworkAccount, NetworkFailure, networks } from './networks';
import { networkCredentials, type OutsideChannel, outsideChannels } from './schema';
import { sealToken, tokenOf } from './tokens';

type Platform = OutsideChannel['platform'];

interface Test {
  ok: boolean;
  detalhe: string;
  account?: NetworkAccount;
  status: TrCredencial['status'];
}

/** Asks the network who a token belongs to. Only its own refusal makes a token invalid. */
export async function testToken(platform: Platform, token: string): Promise<Test> {
  try {
    const account = await networks[platform].identify(token);
    return { ok: true, detalhe: `Conectado como @${account.username}.`, account, status: 'valida' };
  } catch (error) {
    if (!(error instanceof NetworkFailure)) throw error;
    return { ok: false, detalhe: error.message, status: error.kind === 'revoked' ? 'invalida' : 'nao_testada' };
  }
}

const rowOf = (sub: string, platform: Platform) => and(eq(networkCredentials.account_sub, sub), eq(networkCredentials.platform, platform));

/** What a test has shown about a stored credential. An account on Mastodon is at once a place to publish to. */
function recordTest(me: Account, platform: Platform, { ok, detalhe, account, status }: Test) {
  const { external_id = '', username = '', name = '' } = account ?? {};
  db.update(networkCredentials)
    .set({ status, error: ok ? '' : detalhe, ...(ok && { external_id, username, name, validated_at: Date.now() }) })
    .where(rowOf(me.id, platform))
    .run();
  if (account && platform === 'mastodon') connectChannel({ account_sub: me.id, platform, own_credential: true, ...account });
}

/** Keeps a member's token for a network, enciphered, in place of an earlier one. Inside a transaction. */
export function storeToken(me: Account, platform: Platform, token: string, method: 'oauth' | 'token', test: Test) {
  const row = {
    secret: sealToken(me.id, platform, token),
    preview: `••••${token.slice(-4)}`,
    method,
    username: '',
    name: '',
    external_id: '',
  };
  db.insert(networkCredentials)
    .values({ account_sub: me.id, platform, ...row })
    .onConflictDoUpdate({ target: [networkCredentials.account_sub, networkCredentials.platform], set: row })
    .run();
  recordTest(me, platform, test);
}

const network = oneOf(['telegram', 'mastodon'], 'A rede');

export const credentialRoutes = new Hono()
  .post('/api/transposicao/credenciais', member, async (c) => {
    const { plataforma, token: pasted } = await readBody(c, { plataforma: network, token: secret });
    const token = pasted.trim();
    // A header or an address could carry nothing else.
    if (token.length < 8 || !/^[\x21-\x7e]+$/.test(token)) throw new Refusal(400, 'Cole o token completo da sua conta.');
    const test = await testToken(plataforma, token);
    return writeState(c, () => {
      storeToken(requireUser(c), plataforma, token, 'token', test);
      return { teste: { ok: test.ok, detalhe: test.detalhe } };
    });
  })

  .post('/api/transposicao/credenciais/:rede{telegram|mastodon}/testar', member, async (c) => {
    const platform = c.req.param('rede') as Platform;
    const me = requireUser(c);
    const token = tokenOf(me.id, platform);
    if (!token) throw new Refusal(404, 'Não dá para abrir essa credencial. Cole o token de novo.');
    const test = await testToken(platform, token);
    transaction(() => recordTest(me, platform, test));
    return c.json({ ok: test.ok, teste: { detalhe: test.detalhe } });
  })

  .delete('/api/transposicao/credenciais/:rede{telegram|mastodon}', member, (c) =>
    writeState(c, () => {
      const platform = c.req.param('rede') as Platform;
      const me = requireUser(c);
      db.delete(networkCredentials).where(rowOf(me.id, platform)).run();
      db.update(outsideChannels)
        .set({ active: false, error: 'A credencial foi removida.' })
        .where(
          and(eq(outsideChannels.account_sub, me.id), eq(outsideChannels.platform, platform), eq(outsideChannels.own_credential, true)),
        )
        .run();
      return { removida: true };
    }),
  );
