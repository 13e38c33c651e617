import { spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import sharp from 'sharp';
import { expect, test } from '../support/fixtures';
import { seededRandom } from '../support/random';
import { signUp } from './requests';

const KILLS = 10;

test('a server that is killed keeps everything it had accepted, and a repeated write counts once', { tag: '@long' }, async ({
  ownServer,
}) => {
  test.slow(); // eleven starts of a server
  const random = seededRandom();
  const photo = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'teal' } })
    .png()
    .toBuffer();
  const accepted: string[] = [];
  const files: string[] = [];

  let server = await ownServer();
  const { send } = await signUp(server);
  for (let kill = 1; kill <= KILLS; kill++) {
    const unanswered: [body: string, key: string][] = [];
    const enough = accepted.length + 10 + random() * 30;

    const write = async (who: number) => {
      for (let i = 0; ; i++) {
        const [text, key] = [`${kill}.${who}.${i}`, crypto.randomUUID()];
        const body = JSON.stringify({ body: text, city: 'todas' });
        const reply = await send('/api/posts', body, key).catch(() => null);
        if (!reply?.ok) return unanswered.push([body, key]);
        accepted.push(text);
        if (accepted.length > enough && files.length >= kill) void server.stop('SIGKILL');
      }
    };
    const upload = async () => {
      for (;;) {
        const form = new FormData();
        form.append('image', new Blob([photo]), 'a.png');
        const reply = await send('/api/upload', form).catch(() => null);
        if (!reply) return;
        expect(reply.status).toBe(200);
        const { key } = await reply.json().catch(() => ({}));
        if (key) files.push(key);
      }
    };
    await Promise.all([write(1), write(2), write(3), write(4), upload()]);

    await server.stop('SIGKILL'); // waits for its end
    server = await ownServer({ DATA_DIR: server.folder, PORT: new URL(server.url).port });
    for (const [body, key] of unanswered) {
      expect((await send('/api/posts', body, key)).ok).toBe(true);
      accepted.push(JSON.parse(body).body);
    }
  }

  const there: string[] = [];
  for (let cursor = ''; ; ) {
    const page = await (await fetch(`${server.url}/api/feed?limit=50&cursor=${cursor}`)).json();
    there.push(...page.posts.map(({ body }: { body: string }) => body));
    if (!page.nextCursor) break;
    cursor = page.nextCursor;
  }
  expect(there.sort()).toEqual(accepted.sort());
  for (const key of files) expect((await fetch(`${server.url}/media/${encodeURIComponent(key)}`)).status).toBe(200);
});

test('a real town gets no invented people, and its numbers go on after a restart', async ({ ownServer }) => {
  const server = await ownServer({ DEMO: 'false' });
  const { send } = await signUp(server);
  const publish = async () => (await (await send('/api/posts', '{"body":"Bom dia"}')).json()).id;
  const first = await publish();
  await server.stop();
  await expect(ownServer({ DATA_DIR: server.folder, DEMO: '' })).rejects.toThrow();
  await ownServer({ DATA_DIR: server.folder, PORT: new URL(server.url).port });
  expect(await publish()).toBe(first + 1);
});

test('a setting that cannot be meant ends the start and is named', async ({ ownServer }, info) => {
  const refused = {
    PORT: 'abc',
    UPLOAD_MB: '1GB',
    TRUST_PROXY: 'talvez',
    PUBLIC_URL: 'praca.com.br',
    FFMPEG_PATH: '/nada',
    DEMO: 'nunca',
    TURN_SERVER: 'turn:relay.com.br,relay.com.br:443',
  };
  for (const [name, value] of Object.entries({ ...refused, STAFF_TOTP_SECRET: 'segredo1' })) {
    const env = { ...process.env, DATA_DIR: info.outputPath('data'), [name]: value };
    const start = spawnSync(process.execPath, [process.env.SERVER_BUNDLE as string], { env, encoding: 'utf8', timeout: 20_000 });
    expect([start.status, start.stderr]).toEqual([1, expect.stringContaining(` ${name}=`)]);
    expect(start.stderr).not.toContain(value);
  }
  await ownServer({ DEMO: 'no', TRUST_PROXY: 'true', FFMPEG_PATH: 'ls' });
});

test('only our own pages can change anything, and people read why something was refused', async ({ ownServer }) => {
  const server = await ownServer();
  const { send } = await signUp(server);
  const from = (headers: Record<string, string>) =>
    fetch(`${server.url}/api/posts`, { method: 'POST', body: '{"body":"oi"}', headers }).then(({ status }) => status);
  const own = server.url;
  expect([
    await from({ origin: 'https://example.org' }),
    await from({ origin: 'http://localhost:1' }),
    await from({ origin: 'null' }),
    await from({ 'sec-fetch-site': 'same-site' }),
    await from({ origin: own }), // let through, to hear that nobody is signed in
  ]).toEqual([403, 403, 403, 403, 401]);

  const refused: [string, unknown, number][] = [
    ['/api/posts', ['a list'], 400],
    ['/api/posts', { body: ['a list'] }, 400],
    ['/api/posts', { body: ' \u200b ' }, 400],
    ['/api/posts', { body: '\u200d \u3164\u2800\ufe0f' }, 400],
    ['/api/posts', { body: { toString: 1 } }, 400],
    ['/api/posts/1/comments', { body: 'oi', parentId: { toString: 1 } }, 400],
    ['/api/posts', { body: 'x'.repeat(4001) }, 400],
    ['/api/posts', { body: 'oi', city: '__proto__' }, 400],
    ['/api/posts/1e309/comments', { body: 'oi' }, 404],
    ['/api/nothing', {}, 404],
  ];
  for (const [path, body, status] of refused) {
    const reply = await send(path, JSON.stringify(body));
    expect([path, reply.status]).toEqual([path, status]);
    expect((await reply.json()).error).toMatch(/^[A-Z].+\.$/);
  }

  // A refusal is no answer to keep: the same write may succeed a moment later.
  const comment = () => send('/api/posts/1/comments', '{"body":"Bom dia"}', 'the same key').then(({ status }) => status);
  expect(await comment()).toBe(404);
  await send('/api/posts', '{"body":"oi"}');
  expect(await comment()).toBe(200);

  await expect(ownServer({ DATA_DIR: server.folder }), 'two servers would lose what people write').rejects.toThrow();
});

test('what a page asks for every few seconds comes only when it has changed', async ({ ownServer }) => {
  const server = await ownServer();
  const [ana, beto] = [await signUp(server), await signUp(server)];
  const read = (cookie: string, known = '') =>
    fetch(`${server.url}/api/notifications`, { headers: { cookie, 'if-none-match': known }, cache: 'no-store' });
  const known = (await read(ana.cookie)).headers.get('etag') ?? '';
  expect((await read(ana.cookie, known)).status).toBe(304);
  const { user } = await (await fetch(`${server.url}/api/session`, { headers: { cookie: ana.cookie } })).json();
  await beto.send(`/api/users/${user.sub}/follow`, '{}');
  const news = await read(ana.cookie, known);
  expect([news.status, (await news.json()).notifications.length]).toEqual([200, 1]);
});

test('notices go to browsers out in the world, and never into this network', async ({ ownServer }) => {
  const { send } = await signUp(await ownServer());
  const keys = { p256dh: randomBytes(65).toString('base64url'), auth: randomBytes(16).toString('base64url') };
  const subscribe = async (endpoint: string) =>
    (await send('/api/push/subscribe', JSON.stringify({ subscription: { endpoint, keys } }))).status;
  expect(await subscribe('https://push.example.com/a1')).toBe(200);
  const hosts = ['localhost', '127.0.0.1', '2130706433', '10.1.2.3', '169.254.169.254', '[::1]', '[::ffff:192.168.0.1]', 'router'];
  for (const endpoint of [...hosts.map((host) => `https://${host}/a1`), 'http://push.example.com/a1', 'javascript:1', ''])
    expect(await subscribe(endpoint), endpoint).toBe(400);
});
