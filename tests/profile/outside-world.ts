import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import { test as base } from '../support/fixtures';

interface Channel {
  id: number;
  title: string;
  username?: string;
  description?: string;
  /** Handles of the bots that may post there. */
  admins: string[];
}

interface Sent {
  method: string;
  /** The bot's handle. */
  bot: string;
  chat_id: string;
  text: string;
  file?: Buffer;
}

interface Reply {
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
}

type Fields = Map<string, unknown> | URLSearchParams;

/** What a test lets an address of the web answer. */
type Page = (headers: IncomingHttpHeaders) => Reply;

/** Stands for what lies outside the town: the Bot API of Telegram, a Mastodon server, and sites with feeds. */
export async function openOutsideWorld() {
  const server = createServer(async (request, answer) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://outside');
    const body = Buffer.concat(chunks);
    const read = () => readFields(request.headers['content-type'] ?? '', body);
    const [, area = '', name = ''] = pathname.split('/');
    let reply: Reply | undefined;
    if (area.startsWith('bot')) reply = await telegram.answer(area.slice(3), name, read());
    else if (area === 'file')
      reply = { headers: { 'content-type': 'application/octet-stream' }, body: telegram.files[pathname.split('/').at(-1) ?? ''] };
    else if (area === 'api' || area === 'oauth')
      reply = mastodon.answer(pathname, request.headers, request.method === 'POST' ? read() : searchParams);
    else reply = pages[pathname]?.(request.headers);
    const { status = 200, headers = {}, body: sent } = reply ?? { status: 404, body: {} };
    if (status === 0) return void request.socket.destroy();
    const isRaw = typeof sent === 'string' || Buffer.isBuffer(sent);
    answer.writeHead(status, { 'content-type': 'application/json', ...headers }).end(isRaw ? sent : JSON.stringify(sent));
  }).listen(0, '0.0.0.0'); // also as 127.0.0.2, which no setting opens
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as { port: number }).port}`;

  const pages: Record<string, Page> = {};
  const telegram = openTelegram();
  const mastodon = openMastodon(url);
  return {
    url,
    pages,
    telegram,
    mastodon,
    stop() {
      server.closeAllConnections();
      server.close();
    },
    /** The town's settings that lead here. */
    settings: { TELEGRAM_API: url, MASTODON_URL: url, FEED_LOCAL: '1' },
  };
}

/** The fields of a JSON body or a form. By hand, because the Bot API also takes what browsers would not send. */
function readFields(type: string, body: Buffer) {
  if (type.startsWith('application/json')) return new Map<string, unknown>(Object.entries(JSON.parse(body.toString() || '{}')));
  if (type.startsWith('application/x-www-form-urlencoded')) return new URLSearchParams(body.toString());
  const parts = body
    .toString('latin1')
    .split(`--${/boundary=(.+)/.exec(type)?.[1]}`)
    .slice(1, -1);
  return new Map<string, unknown>(
    parts.map((part) => {
      const [head = ''] = part.split('\r\n\r\n', 1);
      const content = Buffer.from(part.slice(head.length + 4, -2), 'latin1');
      return [/[; ]name="?([^";\r]+)/.exec(head)?.[1] ?? '', /filename=/.test(head) ? content : content.toString()];
    }),
  );
}

function openTelegram() {
  /** By token. */
  const bots: Record<string, { id: number; username: string }> = { '100:town': { id: 100, username: 'vorale_bot' } };
  const channels: Channel[] = [];
  const files: Record<string, Buffer> = {};
  const sent: Sent[] = [];
  const updates: { update_id: number; channel_post: object }[] = [];
  let lastId = 0;
  let wake = () => {};
  const fail = (error_code: number, description: string, more = {}) => ({
    status: error_code,
    body: { ok: false, error_code, description, ...more },
  });

  return {
    bots,
    channels,
    files,
    sent,
    /** Takes the place of the answer to the next thing that is sent. The status 0 cuts the connection; "never" leaves it open. */
    fault: undefined as Reply | 'never' | undefined,

    /** Somebody publishes in a channel. */
    publish(channel: Channel, message: { text?: string; caption?: string; photo?: object[]; video?: object; media_group_id?: string }) {
      const chat = { id: channel.id, type: 'channel', title: channel.title, username: channel.username };
      const message_id = ++lastId;
      updates.push({ update_id: 1000 + message_id, channel_post: { message_id, chat, date: Math.floor(Date.now() / 1000), ...message } });
      wake();
      return message_id;
    },

    async answer(token: string, method: string, fields: Fields): Promise<Reply> {
      const bot = bots[token];
      if (!bot) return fail(401, 'Unauthorized');
      const ok = (result: unknown) => ({ body: { ok: true, result } });
      const chatId = String(fields.get('chat_id'));
      const channel = channels.find(({ id, username }) => chatId === String(id) || chatId.toLowerCase() === `@${username}`.toLowerCase());
      if (method === 'getMe') return ok({ ...bot, is_bot: true, first_name: bot.username });
      if (method === 'getUpdates') {
        const offset = Number(fields.get('offset') ?? 0);
        const open = () => updates.filter(({ update_id }) => update_id >= offset);
        if (!open().length) {
          await new Promise<void>((resolve) => {
            wake = resolve;
            setTimeout(resolve, Number(fields.get('timeout')) * 1000).unref();
          });
        }
        return ok(open());
      }
      if (method === 'getFile') return ok({ file_id: fields.get('file_id'), file_path: `photos/${fields.get('file_id')}` });
      if (!channel) return fail(400, 'Bad Request: chat not found');
      const { admins, ...chat } = channel;
      if (method === 'getChat') return ok({ ...chat, type: 'channel' });
      const mayPost = admins.includes(bot.username);
      if (method === 'getChatMember')
        return mayPost
          ? ok({ status: 'administrator', can_post_messages: true, user: bot })
          : fail(400, 'Bad Request: member list is inaccessible');
      if (!mayPost) return fail(403, 'Forbidden: bot is not a member of the channel chat');
      const { fault } = this;
      this.fault = undefined;
      if (fault === 'never') await new Promise(() => {});
      else if (fault) return fault;
      const text = String(fields.get('text') ?? fields.get('caption') ?? '');
      const file = [...fields.values()].find((value) => Buffer.isBuffer(value)) as Buffer | undefined;
      sent.push({ method, bot: bot.username, chat_id: chatId, text, file });
      // The other bots of a channel see it, too.
      const message_id = bot.username === 'vorale_bot' ? ++lastId : this.publish(channel, { text });
      return ok({ message_id, chat, date: 0 });
    },
  };
}

function openMastodon(url: string) {
  const tokens: Record<string, string> = { 'masto-token-ana': 'ana' };
  const statuses: Map<string, unknown>[] = [];
  return {
    tokens,
    statuses,
    answer(path: string, headers: IncomingHttpHeaders, fields: Fields): Reply {
      if (path === '/oauth/authorize') {
        const back = new URL(String(fields.get('redirect_uri')));
        back.search = String(new URLSearchParams({ code: 'good-code', state: String(fields.get('state')) }));
        return { status: 302, headers: { location: back.href } };
      }
      if (path === '/oauth/token') {
        const isRight = fields.get('code') === 'good-code' && fields.get('client_secret') === 'app-secret';
        return isRight ? { body: { access_token: 'masto-token-ana' } } : { status: 400, body: { error: 'invalid_grant' } };
      }
      const username = tokens[headers.authorization?.replace('Bearer ', '') ?? ''];
      if (!username) return { status: 401, body: { error: 'The access token is invalid' } };
      if (path === '/api/v1/accounts/verify_credentials') return { body: { id: '7', username, display_name: 'Ana no Mastodon' } };
      if (path === '/api/v2/instance') return { body: { configuration: { statuses: { max_characters: 60 } } } };
      if (path === '/api/v2/media') return { body: { id: '31', url: `${url}/foto.jpg` } };
      if (path !== '/api/v1/statuses') return { status: 404, body: {} };
      const known = statuses.findIndex((status) => status.get('key') === headers['idempotency-key']);
      if (known < 0) statuses.push(new Map([...fields, ['key', headers['idempotency-key']]]));
      return { body: { id: String(known < 0 ? statuses.length : known + 1) } };
    },
  };
}

export type OutsideWorld = Awaited<ReturnType<typeof openOutsideWorld>>;

/** A test in a town whose outside networks are stand-ins. */
export const test = base.extend<{ outside: OutsideWorld }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern
  outside: async ({}, use) => {
    const outside = await openOutsideWorld();
    await use(outside);
    outside.stop();
  },
  settings: ({ outside }, use) => use({ ...outside.settings, TELEGRAM_TOKEN: '100:town' }),
});
