import { lookup } from 'node:dns/promises';
import http from 'node:http';
import https from 'node:https';
import { BlockList, isIP } from 'node:net';
import { Hono } from 'hono';
import webPush from 'web-push';
import type { DadosPush } from '../../client/shell/records';
import { deviceOf, isSignedIn, requireUser } from '../accounts/accounts';
import { fields, Refusal, record, text } from '../core/fields';
import { settings } from '../core/settings';
import { Collection } from '../core/store';

/** A browser that takes notices for the account that is signed in on it. */
interface Subscription {
  /** Where its maker's push service takes them. */
  id: string;
  p256dh: string;
  auth: string;
  sub: string;
  device: string;
}

const subscriptions = new Collection<Subscription>('push-subscriptions');

/** The pair that signs our pushes: browsers take none from anybody else. */
const pairs = new Collection<{ id: string; publicKey: string; privateKey: string }>('push-keys');
const pair = pairs.get('vapid') ?? pairs.add({ id: 'vapid', ...webPush.generateVAPIDKeys() });

/**
 * Sends a notice to every device on which somebody is signed in, also when no page is open there. Gives how many there
 * are and how many were reached.
 */
export async function sendPush(to: string, push: DadosPush) {
  const mine = subscriptions.filter(({ sub }) => sub === to);
  const current = mine.filter(({ sub, device }) => isSignedIn(device, sub));
  for (const gone of mine) if (!current.includes(gone)) subscriptions.remove(gone.id); // signed out there
  const reached = await Promise.all(current.map((one) => deliver(one, push)));
  return { devices: current.length, reached: reached.filter(Boolean).length };
}

async function deliver({ id: endpoint, p256dh, auth }: Subscription, push: DadosPush) {
  try {
    const { headers, body } = webPush.generateRequestDetails({ endpoint, keys: { p256dh, auth } }, JSON.stringify(push), {
      vapidDetails: { subject: `mailto:${settings.contactMail}`, ...pair },
      // A ring is worth nothing later; the rest can wait for a phone that is switched off.
      TTL: push.expiraEm ? Math.max(0, Math.ceil((push.expiraEm - Date.now()) / 1000)) : 24 * 3600,
      urgency: push.call || push.close || push.dm ? 'high' : 'normal',
    });
    const status = await post(new URL(endpoint), headers, body);
    if (status === 404 || status === 410) subscriptions.remove(endpoint); // the browser has given it up
    return status < 300;
  } catch (error) {
    console.warn(`Um aviso não saiu para ${new URL(endpoint).host}:`, (error as Error).message);
    return false;
  }
}

async function post(url: URL, headers: Record<string, string>, body: Buffer | null) {
  // The name is looked up once: the second time it might lead into this machine's own network.
  const { address, family } = await lookup(url.hostname);
  if (isInside(address)) throw new Error('O endereço é de uma rede interna.');
  const options: https.RequestOptions = {
    method: 'POST',
    headers,
    timeout: 10_000,
    family,
    lookup: (_name, _options, found) => found(null, address, family),
  };
  return new Promise<number>((resolve, reject) => {
    const request = (url.protocol === 'http:' ? http : https).request(url, options, (reply) => {
      reply.resume();
      resolve(reply.statusCode ?? 0);
    });
    request.on('timeout', () => request.destroy(new Error('O serviço de avisos não respondeu.')));
    request.on('error', reject);
    request.end(body);
  });
}

/** Networks that nobody outside can reach: a device is never there, and what is there trusts this server. */
const inside = new BlockList();
const networks = '0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.168.0.0/16 ::/127 fc00::/7 fe80::/10';
for (const [, start = '', bits] of networks.matchAll(/(\S+)\/(\d+)/g))
  inside.addSubnet(start, Number(bits), start.includes(':') ? 'ipv6' : 'ipv4');

function isInside(host: string) {
  if (settings.localPush) return false;
  const family = isIP(host);
  return family ? inside.check(host, family === 6 ? 'ipv6' : 'ipv4') : !host.includes('.');
}

function isEndpoint(address: string) {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return (protocol === 'https:' || settings.localPush) && !isInside(hostname.replace(/^\[|\]$/g, ''));
}

const bytes = (base64: string | undefined) => Buffer.from(base64 ?? '', 'base64url').length;

export const pushRoutes = new Hono()
  .get('/api/push/vapid-public-key', (c) => c.json({ publicKey: pair.publicKey }))

  .post('/api/push/subscribe', async (c) => {
    const me = requireUser(c);
    const keys = record({ p256dh: text(200), auth: text(50) });
    const { subscription } = await fields(c, { subscription: record({ endpoint: text(2000), keys }) });
    const { endpoint = '', keys: sent } = subscription ?? {};
    if (!sent || !isEndpoint(endpoint) || bytes(sent.p256dh) !== 65 || bytes(sent.auth) !== 16)
      throw new Refusal(400, 'Este navegador não disse para onde mandar os avisos. Desligue-os e ligue de novo.');
    // A browser has one subscription: it goes with whoever uses the browser now.
    subscriptions.remove(endpoint);
    subscriptions.add({ id: endpoint, ...sent, sub: me.id, device: deviceOf(c)?.id ?? '' });
    return c.json({ ok: true });
  })

  .post('/api/push/unsubscribe', async (c) => {
    const me = requireUser(c);
    const { endpoint } = await fields(c, { endpoint: text(2000) });
    if (subscriptions.get(endpoint)?.sub === me.id) subscriptions.remove(endpoint);
    return c.json({ ok: true });
  })

  .post('/api/push/test', async (c) => {
    const me = requireUser(c);
    const { tipo } = await fields(c, { tipo: text(20) });
    const url = tipo === 'papo' ? '/devu-vave' : '/';
    const { devices, reached } = await sendPush(me.id, { title: 'Voralê', body: 'É assim que os avisos chegam neste aparelho.', url });
    if (reached || !devices) return c.json({ ok: reached > 0 });
    return c.json({ ok: false, erro: 'O serviço de avisos do seu navegador não respondeu. Tente de novo daqui a pouco.' });
  });
