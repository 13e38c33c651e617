import type { Server } from '../support/server';

export const newcomer = () => ({
  nome: 'Ana',
  cidade: 'recife-pe',
  estado: 'pe',
  email: `${crypto.randomUUID()}@exemplo.com.br`,
  senha: 'segredo123',
});

/** Signs somebody up without a browser; gives their cookie, and what sends writes in their name. `from` are headers of each request. */
export async function signUp({ url }: Server, from: Record<string, string> = {}) {
  const reply = await fetch(`${url}/api/auth/register`, { method: 'POST', headers: from, body: JSON.stringify(newcomer()) });
  const cookie = reply.headers.get('set-cookie')?.split(';')[0] ?? '';
  const send = (path: string, body: string | FormData, key: string = crypto.randomUUID()) =>
    fetch(url + path, { method: 'POST', body, headers: { ...from, cookie, 'idempotency-key': key } });
  return { cookie, send };
}
