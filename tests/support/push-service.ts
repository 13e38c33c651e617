import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { BrowserContext } from '@playwright/test';
import type { DadosPush } from '../../client/shell/records';

/** Stands for the service of a browser's maker: takes what the town sends to one browser, and opens it as that browser would. It answers once `taken` ends. */
export async function startPushService(taken = async (_push: DadosPush) => {}) {
  const keys = createECDH('prime256v1');
  const own = keys.generateKeys();
  const auth = randomBytes(16);
  const received: DadosPush[] = [];
  const service = createServer(async (request, answer) => {
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    const push: DadosPush = JSON.parse(open(Buffer.concat(parts)));
    received.push(push);
    await taken(push);
    answer.writeHead(201).end();
  }).listen(0, '127.0.0.1');
  await once(service, 'listening');

  // RFC 8188 and RFC 8291
  function open(message: Buffer) {
    const salt = message.subarray(0, 16);
    const sealed = message.subarray(21 + (message[20] ?? 0));
    const sender = message.subarray(21, 21 + (message[20] ?? 0));
    const derive = (secret: Buffer, salted: Buffer, about: (string | Buffer)[], length: number) =>
      Buffer.from(hkdfSync('sha256', secret, salted, Buffer.concat(about.map((part) => Buffer.from(part))), length));
    const secret = derive(keys.computeSecret(sender), auth, ['WebPush: info\0', own, sender], 32);
    const key = derive(secret, salt, ['Content-Encoding: aes128gcm\0'], 16);
    const decipher = createDecipheriv('aes-128-gcm', key, derive(secret, salt, ['Content-Encoding: nonce\0'], 12));
    decipher.setAuthTag(sealed.subarray(-16));
    const text = Buffer.concat([decipher.update(sealed.subarray(0, -16)), decipher.final()]).toString();
    return text.slice(0, text.lastIndexOf('\x02'));
  }

  return {
    received,
    subscription: {
      endpoint: `http://localhost:${(service.address() as { port: number }).port}/${randomBytes(8).toString('hex')}`,
      keys: { p256dh: own.toString('base64url'), auth: auth.toString('base64url') },
    },
    stop: () => service.close(),
  };
}

type PushService = Awaited<ReturnType<typeof startPushService>>;

/** A browser without its maker's network cannot subscribe by itself. */
export const subscribeAt = (context: BrowserContext, { subscription }: PushService) =>
  context.addInitScript((mine) => {
    let current: object | null = null;
    const unsubscribe = async () => {
      current = null;
      return true;
    };
    const subscribe = async ({ applicationServerKey }: { applicationServerKey: Uint8Array }) => {
      const options = { applicationServerKey: applicationServerKey.buffer };
      current = { ...mine, options, unsubscribe, toJSON: () => mine };
      return current;
    };
    Object.assign(PushManager.prototype, { getSubscription: async () => current, subscribe });
  }, subscription);
