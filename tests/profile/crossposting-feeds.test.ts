import { readdirSync, readFileSync } from 'node:fs';
import sharp from 'sharp';
import { DAY_MS } from '../../common/time';
import { signUp } from '../server/requests';
import { type Account, expect } from '../support/fixtures';
import { longestWait } from '../support/longest-wait';
import { test } from './outside-world';

const rss = (title: string, items: string) =>
  Buffer.from(
    `<?xml version="1.0" encoding="ISO-8859-1"?><rss version="2.0"><channel><title>${title}</title>${items}</channel></rss>`,
    'latin1',
  );
const item = (number: number, title: string, more = '') =>
  `<item><title>${title}</title><link>https://portal.example/${number}</link><guid>${number}</guid>${more}</item>`;

async function send({ context }: Account, path: string, url?: string) {
  return (await context.request.post(`/api/transposicao/fontes${path}`, { data: { url } })).json();
}

const state = async ({ context }: Account) => (await context.request.get('/api/transposicao')).json();

async function bodies({ context }: Account): Promise<string[]> {
  const { posts } = await (await context.request.get('/api/feed?city=recife-pe')).json();
  return posts.map(({ body }: { body: string }) => body);
}

test('a new password takes nobody’s plans away, and whatever else publishes in their name ends with one more tap', async ({
  someone,
  outside,
  town,
}) => {
  const ana = await someone('Ana');
  outside.pages['/feed'] = () => ({ headers: { 'content-type': 'text/xml' }, body: rss('Portal', item(1, 'Uma')) });
  await send(ana, '', `${outside.url}/feed`);
  const planned = { texto: 'Sábado tem ensaio', destinos: [{ tipo: 'praca' }], agendarPara: Date.now() + DAY_MS };
  expect((await ana.context.request.post('/api/transposicao/publicar', { data: planned })).ok()).toBe(true);
  await ana.context.request.post('/api/auth/forgot', { data: { login: ana.user.email } });
  const [mail = ''] = readdirSync(`${town.folder}/mail`);
  const [, token] = /token=(\S+)/.exec(readFileSync(`${town.folder}/mail/${mail}`, 'utf8')) ?? [];
  await ana.page.goto(`/redefinir?token=${token}`);
  await ana.page.getByLabel('Senha nova').fill('maré alta');
  await ana.page.getByLabel('Repita a senha').fill('maré alta');
  await ana.page.getByRole('button', { name: 'Salvar senha' }).click();
  await expect(ana.page.getByRole('listitem')).toHaveText(['Portal', 'Publicações agendadas']);
  await ana.context.request.post('/api/auth/login', { data: { login: ana.user.email, senha: 'maré alta' } });
  expect((await state(ana)).fontes).toHaveLength(1);
  expect(JSON.stringify(await state(ana))).not.toContain('Você desligou');
  await ana.page.getByRole('button', { name: 'Desligar tudo' }).click();
  await expect(ana.page.getByText('Tudo desligado')).toBeVisible();
  expect((await state(ana)).fontes).toEqual([]);
  expect(JSON.stringify(await state(ana))).toContain('Você desligou');
});

test('a site’s feed comes into the city once, and follows its corrections', async ({ someone, outside }) => {
  const ana = await someone('Ana');
  const { page } = ana;
  const old = Array.from({ length: 12 }, (_, i) => item(100 - i, `Notícia antiga ${i}`)).join('');
  const news = item(
    200,
    'São João &amp; quadrilha',
    '<description>&lt;p&gt;Come&amp;ccedil;a &lt;b&gt;hoje&lt;/b&gt;.&lt;/p&gt;</description>',
  );
  let body = rss('Portal da Praça', news + old);
  let etag = '"1"';
  outside.pages['/'] = () => ({
    headers: { 'content-type': 'text/html' },
    body: '<link rel="alternate" type="application/rss+xml" title="Últimas" href="feed?a=1&amp;b=2">',
  });
  outside.pages['/feed'] = (headers) =>
    headers['if-none-match'] === etag ? { status: 304, body: '' } : { headers: { 'content-type': 'text/xml', etag }, body };

  await page.goto('/transposicao');
  await page.getByText('Fontes de entrada (RSS / Atom)').click();
  const said = page.locator('#tr-fonte-msg');
  await page.getByLabel('Endereço do feed').fill(outside.url);
  await page.getByRole('button', { name: 'Descobrir feed' }).click();
  await expect(said).toHaveText('Feed encontrado: Últimas. Confirme em Conectar.');
  await expect(page.getByLabel('Endereço do feed')).toHaveValue(`${outside.url}/feed?a=1&b=2`);
  await page.getByLabel('Endereço do feed').press('Enter');
  await expect(said).toHaveText('Feed conectado: Portal da Praça');

  const imported = await bodies(ana);
  expect(imported).toHaveLength(10); // not its whole past
  expect(imported[0]).toBe('São João & quadrilha\n\nComeça hoje.\n\nFonte: Portal da Praça\nhttps://portal.example/200');

  const synchronise = page.getByRole('button', { name: 'Sincronizar' });
  await synchronise.click();
  await expect(said).toHaveText('Sem novidades no feed (incremental).');
  etag = '"2"';
  body = rss('Portal da Praça', item(201, 'Nova') + news.replace('hoje', 'amanhã') + old);
  await synchronise.click();
  await expect(said).toHaveText('Sincronizado: 1 novo(s), 1 atualizado(s).');
  expect((await bodies(ana)).slice(0, 2)).toEqual([expect.stringContaining('Nova'), expect.stringContaining('Começa amanhã.')]);

  const { posts } = await (await ana.context.request.get('/api/feed?city=recife-pe')).json();
  const liked = posts.find((post: { body: string }) => post.body.includes('Começa amanhã.'));
  await ana.context.request.post('/api/reactions', { data: { postId: liked.id } });
  etag = '"2b"';
  body = rss('Portal da Praça', news.replace('hoje', 'nunca') + old);
  await synchronise.click();
  await expect(said).toHaveText('Sincronizado: 0 novo(s), 0 atualizado(s).');
  expect((await bodies(ana))[1], 'the words that somebody has liked').toContain('Começa amanhã.');

  // Removed and connected again, it brings nothing a second time, and not all that it would have brought in between.
  await page.getByRole('button', { name: 'Remover Portal da Praça' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Remover' }).click();
  await expect(page.getByText('Nenhum feed conectado.')).toBeVisible();
  etag = '"3"';
  body = rss(
    'Portal da Praça',
    Array.from({ length: 12 }, (_, i) => item(320 - i, 'Entretanto')).join('') + item(201, 'Nova') + news + old,
  );
  await send(ana, '', `${outside.url}/feed?a=1&b=2`);
  const now = await bodies(ana);
  expect(now.filter((text) => text.startsWith('Entretanto'))).toHaveLength(10);
  expect(now.filter((text) => text.startsWith('Nova'))).toHaveLength(1);
});

test('what a feed published while its member was suspended does not come in all at once', async ({ account, outside, changeTown }) => {
  const ana = await account('Ana');
  let body = rss('Diário', item(1, 'Antes'));
  outside.pages['/feed'] = () => ({ body });
  await send(ana, '', `${outside.url}/feed`);
  body = rss('Diário', Array.from({ length: 20 }, (_, i) => item(40 - i, 'Entretanto')).join('') + item(1, 'Antes'));
  await changeTown('UPDATE feed_sources SET last_read_at = 1, next_read_at = 1; UPDATE accounts SET blocked = 1'); // each start reads what is due
  expect(await bodies(ana)).toEqual([]);
  await changeTown('UPDATE accounts SET blocked = 0');
  await expect.poll(async () => (await bodies(ana)).length).toBe(11);
});

test('an Atom feed brings its pictures, and its text is only text', async ({ someone, outside }) => {
  const ana = await someone('Ana');
  const picture = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#3c4' } })
    .png()
    .toBuffer();
  outside.pages['/foto.png'] = () => ({ headers: { 'content-type': 'image/png' }, body: picture });
  outside.pages['/atom'] = () => ({
    body: `<feed xmlns="http://www.w3.org/2005/Atom"><title>Blog</title><entry><id>urn:1</id><title type="html">&lt;img src=x onerror="window.ran=1"&gt;Coração &amp;lt;3</title>
      <link href="javascript:alert(1)"/><content type="html">&lt;img src="/foto.png"&gt;&lt;script&gt;window.ran=1&lt;/script&gt;Oi</content></entry></feed>`,
  });
  await send(ana, '', `${outside.url}/atom`);
  expect(await bodies(ana)).toEqual(['Coração <3\n\nOi\n\nFonte: Blog']);
  await ana.page.goto('/');
  await expect(ana.page.getByRole('article').filter({ hasText: 'Coração <3' }).locator('img[src*="transpor"]')).toBeVisible();
});

test('a feed may be odd, and holds nobody up', async ({ account, outside, town }) => {
  const ana = await account('Ana');
  // The server says "utf-8" of everything that it sends, and each item has the same guid.
  const twice = Array.from({ length: 12 }, (_, i) => item(7, `Edição nº ${12 - i}`)).join('');
  const longLink = `<item><title>Longe</title><link>https://portal.example/${'a'.repeat(5000)}</link></item>`;
  // None of these ends: a search for each one's end would go on for hours.
  const endless = ['<script ', '<!--', '<a ', '<img ', '<link '].map((start) => start.repeat(150_000)).join('');
  const page = `<item><title>Aberto</title><description><![CDATA[Texto ${endless}]]></description></item>`;
  outside.pages['/odd'] = () => ({ headers: { 'content-type': 'text/xml; charset=utf-8' }, body: rss('Diário', twice + longLink + page) });
  outside.pages['/page'] = () => ({ body: endless });
  const connect = async () => expect(await send(ana, '', `${outside.url}/odd`)).toMatchObject({ nome: 'Diário' });
  expect(await longestWait(town, connect)).toBeLessThan(2500);
  expect(await bodies(ana)).toEqual([
    'Edição nº 12\n\nFonte: Diário\nhttps://portal.example/7',
    'Longe\n\nFonte: Diário',
    'Aberto\n\nTexto\n\nFonte: Diário',
  ]);
  expect((await send(ana, '', `${outside.url}/page`)).error).toContain('Não achamos um feed');
});

test.describe('with one post a day', () => {
  test.use({ settings: ({ outside }, use) => use({ ...outside.settings, POSTS_PER_DAY: '1' }) });

  test('a channel’s video comes with its picture and its text, in whatever encoding, and leaves its member’s own post alone', async ({
    account,
    outside,
  }) => {
    const ana = await account('Ana');
    const picture = await sharp({ create: { width: 480, height: 360, channels: 3, background: '#3c4' } })
      .jpeg()
      .toBuffer();
    outside.pages['/capa.jpg'] = () => ({ headers: { 'content-type': 'image/jpeg' }, body: picture });
    const title = Buffer.from('Líder na pesquisa').toString('latin1'); // as UTF-8, in a feed that otherwise is not
    const video = (id: number) => `<entry><id>${id}</id><title>${title}</title><media:group><media:thumbnail url="/capa.jpg"/>
      <media:description>A eleição e \x93VOCÊ\x94, ${id}</media:description></media:group></entry>`;
    const feed = `<feed xmlns="http://www.w3.org/2005/Atom" xmlns:media="http://search.yahoo.com/mrss/"><title>Canal</title>${video(1)}${video(2)}</feed>`;
    outside.pages['/videos'] = () => ({ body: Buffer.from(feed, 'latin1') });
    await send(ana, '', `${outside.url}/videos`);
    const { posts } = await (await ana.context.request.get('/api/feed?city=recife-pe')).json();
    expect(posts).toMatchObject([{ body: 'Líder na pesquisa\n\nA eleição e “VOCÊ”, 2\n\nFonte: Canal', media_type: 'image' }]);
    const own = await ana.context.request.post('/api/posts', { data: { body: 'Bom dia' } });
    expect(own.status(), await own.text()).toBe(200);
    expect((await state(ana)).fontes).toMatchObject([{ erro: expect.stringContaining('trazidas de fora') }]);
  });
});

test.describe('a connected feed', () => {
  test.use({ settings: ({ outside }, use) => use({ ...outside.settings, FEED_MINUTES: '0.001' }) });

  test('whose tags never close stops nobody, and is not read again by itself', async ({ account, outside, town, changeTown }) => {
    const ana = await account('Ana');
    const read = { bad: 0, good: 0 };
    const endless = Buffer.from(`<rss version="2.0"><channel><item><title>${'<'.repeat(135_000)}`);
    let body = rss('Diário', item(1, 'Um'));
    outside.pages['/bad'] = () => ({ body: ++read.bad && body });
    outside.pages['/good'] = () => ({ body: ++read.good && rss('Bom dia', item(2, 'Dois')) });
    const { fontes } = await send(ana, '', `${outside.url}/bad`).then(() => state(ana));
    await send(ana, '', `${outside.url}/good`);
    body = endless;
    const synchronise = () => send(ana, `/${fontes[0].id}/sincronizar`);
    const waited = await longestWait(town, async () => expect((await synchronise()).erro).toContain('confuso demais'));
    expect(waited).toBeLessThan(2500);

    await changeTown(''); // what is due is read at the start
    await expect.poll(() => read).toEqual({ bad: 2, good: 2 });
    body = rss('Diário', item(3, 'Três'));
    expect(await synchronise()).toMatchObject({ ok: true, importados: 1 });
    await changeTown('');
    await expect.poll(() => read).toEqual({ bad: 4, good: 3 });

    // Nor do one person's stand before another's feed.
    const bia = await account('Bia');
    body = endless;
    let unread = 3;
    for (let i = 0; i < 3; i++) {
      const done = () => unread--;
      void send(bia, '', `${outside.url}/bad`).then(done, done);
    }
    await expect.poll(() => read.bad).toBeGreaterThan(4);
    expect(await send(ana, '/descobrir', `${outside.url}/good`)).toMatchObject({ feeds: [{ titulo: 'Bom dia' }] });
    expect(unread).toBeGreaterThan(0);
  });
});

test('a feed’s address leads to the public web alone, and its reply has an end', async ({ account, outside, ownServer }) => {
  const ana = await account('Ana');
  const port = new URL(outside.url).port;
  const reached: string[] = [];
  outside.pages['/inside'] = ({ host }) => {
    reached.push(`${host}`);
    return { body: rss('Interno', item(1, 'Segredo')) };
  };
  outside.pages['/leads-inside'] = () => ({ status: 302, headers: { location: `http://127.0.0.2:${port}/inside` } });
  outside.pages['/leads-to-file'] = () => ({ status: 302, headers: { location: 'file:///etc/passwd' } });
  outside.pages['/circle'] = () => ({ status: 302, headers: { location: '/circle' } });
  outside.pages['/endless'] = () => ({ body: Buffer.alloc(6_000_000, ' ') });
  outside.pages['/page'] = () => ({ body: '<html>Nada aqui' });
  const cases = [
    [`http://127.0.0.2:${port}/inside`, 'Não conseguimos abrir'],
    [`${outside.url}/leads-inside`, 'Não conseguimos abrir'],
    [`${outside.url}/leads-to-file`, 'Informe um endereço da web'],
    ['ftp://portal.example/feed', 'Informe um endereço da web'],
    [outside.url.replace('//', '//ana:segredo@'), 'Tire o usuário e a senha'],
    [`${outside.url}/circle`, 'sem chegar'],
    [`${outside.url}/endless`, 'grande demais'],
    [`${outside.url}/page`, 'Não achamos um feed'],
    [`${outside.url}/missing`, 'erro 404'],
  ] as const;
  for (const [address, refusal] of cases) expect((await send(ana, '', address)).error, address).toContain(refusal);

  // Without the setting for tests, this machine itself is out of reach.
  const town = await ownServer();
  const { cookie } = await signUp(town);
  for (const host of ['127.0.0.1', '127.1', '2130706433', '0x7f.1', '0', 'localhost', '[::ffff:127.0.0.1]']) {
    const reply = await fetch(`${town.url}/api/transposicao/fontes`, {
      method: 'POST',
      headers: { cookie },
      body: JSON.stringify({ url: `http://${host}:${port}/inside` }),
    });
    expect(reply.status, host).toBe(422);
  }
  expect(reached).toEqual([]);
});
