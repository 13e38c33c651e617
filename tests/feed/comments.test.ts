import { type Account, expect, publish, test } from '../support/fixtures';

const comment = async ({ context }: Account, post: number, body: string, parentId?: number): Promise<number> =>
  (await (await context.request.post(`/api/posts/${post}/comments`, { data: { body, parentId } })).json()).comment.id;

const notices = async ({ context }: Account): Promise<string[]> =>
  (await (await context.request.get('/api/notifications')).json()).notifications.map(
    ({ kind, actor_name }: Record<string, string>) => `${actor_name}: ${kind}`,
  );

test('two people talk under a post, each answer inside what it answers', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const post = await publish(ana, { body: 'Quem viu meu guarda-chuva?' });

  await beto.page.goto(`/post/${post}`);
  await expect(beto.page.getByText('Nenhum comentário ainda. Comece a conversa.')).toBeVisible();
  await beto.page.getByPlaceholder('Escreva um comentário…').fill('Ficou na padaria.');
  await beto.page.getByRole('button', { name: 'Enviar' }).click();
  await expect(beto.page.getByRole('list', { name: 'Comentários' })).toContainText('Ficou na padaria.');
  await expect(beto.page.getByPlaceholder('Escreva um comentário…')).toHaveValue('');

  await ana.page.goto(`/post/${post}`);
  const his = ana.page.locator('li', { hasText: 'Ficou na padaria.' });
  await his.getByRole('button', { name: 'Curtir comentário' }).click();
  await his.getByRole('button', { name: 'Responder' }).click();
  await ana.page.keyboard.type('Obrigada! Qual delas?');
  await his.getByRole('button', { name: 'Enviar' }).click();
  await expect(his.locator('li')).toContainText('Qual delas?');
  await expect(ana.page.getByPlaceholder('Responder a Beto…')).toHaveCount(0);
  expect(await notices(ana)).toEqual(['Beto: comment']);
  expect(await notices(beto)).toEqual(['Ana: reply', 'Ana: comment_like']);

  await beto.page.reload();
  const hers = beto.page.locator('li li', { hasText: 'Qual delas?' });
  await hers.getByRole('button', { name: 'Responder' }).click();
  await beto.page.keyboard.type('A da esquina.');
  await hers.getByRole('button', { name: 'Enviar' }).click();
  await expect(hers.locator('li')).toContainText('A da esquina.');
  await expect(beto.page.getByRole('button', { name: 'Curtir comentário' }).first()).toHaveText('❤1');
});

test('whoever opens a post reports the views of all its comments in one request, also if they leave at once', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const post = await publish(ana, { body: 'Qual a melhor tapioca?' });
  for (const body of ['A da Nair.', 'A da orla.', 'A minha.']) await comment(ana, post, body);
  const reports: string[] = [];
  ana.page.on('request', (request) => /\/views?$/.test(request.url()) && reports.push(new URL(request.url()).pathname));
  await ana.page.goto(`/post/${post}`);
  await expect(ana.page.locator('.comment').getByRole('img', { name: '1 visualizações' })).toHaveText(['1', '1', '1']);
  expect(reports).toEqual(['/api/comments/views']);

  await beto.page.goto(`/post/${post}`);
  await expect(beto.page.locator('.comment')).toHaveCount(3);
  await beto.page.goto('about:blank');
  await ana.page.reload();
  await expect(ana.page.locator('.comment').getByRole('img', { name: '3 visualizações' })).toHaveText(['3', '3', '3']);
});

test('what people write stays until it is sent, and is sent once', async ({ someone }) => {
  const { page, context, ...ana } = await someone('Ana');
  const post = await publish({ context, ...ana }, { body: 'Chove?' });
  await comment({ context, ...ana }, post, 'Aqui sim.');
  await page.goto(`/post/${post}`);
  const main = page.getByPlaceholder('Escreva um comentário…');
  const answer = page.getByPlaceholder('Responder a Ana…');
  await page.getByRole('button', { name: 'Responder' }).click();
  await answer.fill('E aqui também');
  await main.fill('Já parou');

  await context.route('**/comments', async (route) => {
    if (route.request().method() === 'POST') await route.fetch(); // the server has it, and the answer gets lost
    await route.abort();
  });
  const send = page.getByRole('button', { name: 'Enviar' }).last();
  await send.click();
  await expect(page.getByRole('status').last()).toHaveText('Sem conexão. Não foi possível comentar.');
  await expect(main).toHaveValue('Já parou');
  await expect(page.getByRole('list', { name: 'Comentários' })).toContainText('Aqui sim.'); // what was there stays

  await context.unroute('**/comments');
  await page.reload();
  await expect(answer).toHaveValue('E aqui também');
  await expect(main).toHaveValue('Já parou');
  await send.click();
  await expect(main).toHaveValue('');
  await expect(page.locator('li', { hasText: 'Já parou' })).toHaveCount(1);
  await expect(answer).toHaveValue('E aqui também');
});

test('a city request gets its best answer and is resolved, also when it is not among the newest', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const post = await publish(ana, { body: 'Procuro um sapateiro', kind: 'procura', neighborhood: 'Boa Vista' });
  await comment(beto, post, 'Seu Tonho, na rua da feira');
  for (let i = 0; i < 6; i++) await publish(beto, { body: `Novidade ${i}` });

  await ana.page.goto(`/post/${post}`);
  await ana.page.getByRole('button', { name: 'Melhor resposta' }).click();
  await expect(ana.page.getByRole('button', { name: 'Remover destaque' })).toBeVisible();
  await ana.page.getByRole('button', { name: 'Opções' }).click();
  await ana.page.getByRole('button', { name: 'Marcar como resolvido' }).click();
  await expect(ana.page.getByRole('status').last()).toHaveText('Marcado como resolvido ✓');
  await expect(ana.page.getByText('✓ Resolvido', { exact: true })).toBeVisible();
  await expect(ana.page.getByPlaceholder('Responda à cidade…')).toBeVisible(); // the conversation stays open

  await beto.page.goto(`/post/${post}`);
  await expect(beto.page.getByText('★ Melhor resposta')).toBeVisible();
  await expect(beto.page.getByText('✓ Resolvido')).toBeVisible();
  await expect(beto.page.getByRole('button', { name: 'Melhor resposta' })).toHaveCount(0);
});

test('a page of a post tells the truth about what it cannot show', async ({ guest, account }) => {
  const ana = await account('Ana');
  const [first, second] = [await publish(ana, { body: 'A primeira' }), await publish(ana, { body: 'A segunda' })];
  const { page, context } = await guest();

  await page.goto('/post/0');
  await expect(page.getByText('Publicação não encontrada.')).toBeVisible();

  await context.route(`**/api/posts/${first}`, (route) => route.abort());
  await page.goto(`/post/${first}`);
  await expect(page.getByText('Sem conexão com a Voralê.')).toBeVisible();
  await context.unroute(`**/api/posts/${first}`);
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.getByRole('article')).toContainText('A primeira');
  await expect(page.getByPlaceholder('Entre para comentar…')).toBeDisabled();

  // A slow answer for one post never lands on the page of another.
  await context.route(`**/api/posts/${first}`, () => {});
  const asked = page.waitForRequest(`**/api/posts/${first}`);
  await page.goto(`/post/${first}`);
  await asked;
  const dropped = page.waitForEvent('requestfailed', (request) => request.url().endsWith(`/api/posts/${first}`));
  await page.evaluate((id) => {
    const link = Object.assign(document.createElement('a'), { href: `/post/${id}` });
    document.body.append(link);
    link.click();
  }, second);
  await dropped;
  await expect(page.getByRole('article')).toContainText('A segunda');
});

test('a link to a comment leads to it', async ({ someone, account, guest }) => {
  const ana = await someone('Ana');
  const post = await publish(ana, { body: 'Conta mais' });
  const first = await comment(ana, post, 'Linha 1');
  const writers = [await account('Beto'), await account('Caio'), ana];
  for (let i = 2; i <= 60; i++) await comment(writers[i % 3] ?? ana, post, `Linha ${i}`, i === 60 ? first : undefined);
  const { page, context } = await guest({ permissions: ['clipboard-read', 'clipboard-write'] });
  await page.goto(`/post/${post}`);
  await expect(page.locator('.comment')).toHaveCount(50);
  await page.getByRole('button', { name: 'Ver comentários anteriores' }).click();
  await expect(page.locator('.comment .post-text')).toHaveText([
    'Linha 1',
    'Linha 60',
    ...Array.from({ length: 58 }, (_, i) => `Linha ${i + 2}`),
  ]);
  const line = page.getByRole('listitem').filter({ has: page.getByText('Linha 5', { exact: true }) });
  await line.getByRole('button', { name: 'Compartilhar' }).click();
  await expect(page.getByRole('status').last()).toHaveText('Link do comentário copiado ✓');
  await expect(line).toContainText('↗ 1');
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  expect(copied).toMatch(/^“Linha 5” — comentário de Ana na Voralê http/);

  const other = await context.newPage();
  await other.goto(copied.slice(copied.indexOf('http')));
  await expect(other.locator('.post-destaque')).toContainText('Linha 5');
  await expect(other.locator('.post-destaque')).toBeInViewport({ ratio: 1 });
});

test('stickers answer, too, and others can keep them', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const post = await publish(ana, { body: 'Passei na prova!' });
  await comment(ana, post, 'Com dez');
  const image = {
    name: 'figurinha.png',
    mimeType: 'image/png',
    buffer: await ana.page.screenshot({ clip: { x: 0, y: 0, width: 64, height: 64 } }),
  };
  expect((await ana.context.request.post('/api/upload', { multipart: { image, target: 'sticker', width: '64', height: '64' } })).ok()).toBe(
    true,
  );

  await ana.page.goto(`/post/${post}`);
  const line = ana.page.locator('li', { hasText: 'Com dez' });
  await line.getByRole('button', { name: 'Responder' }).click();
  await line.getByRole('button', { name: 'Emojis e figurinhas' }).click();
  await ana.page.getByRole('tab', { name: 'Minhas' }).click();
  await ana.page.getByRole('button', { name: 'Figurinha', exact: true }).click();
  await expect(line.getByRole('listitem').getByRole('img', { name: 'Figurinha' })).toBeVisible();

  await beto.page.goto(`/post/${post}`);
  const keep = beto.page.getByRole('button', { name: 'Salvar figurinha' });
  await keep.click();
  await expect(beto.page.getByRole('status').last()).toHaveText('Figurinha salva na sua coleção ✓');
  await expect(beto.page.getByRole('button', { name: 'Salva ✓' })).toBeDisabled();
});

test('the comment button leads to the field, and what is sent there is seen', async ({ someone }) => {
  const ana = await someone('Ana', { viewport: { width: 390, height: 700 } });
  const post = await publish(ana, { body: 'Conta mais' });
  for (let i = 1; i <= 15; i++) await comment(ana, post, `Linha ${i}`);
  const { page } = ana;
  await page.goto(`/post/${post}`);
  await page.getByText('Linha 15').waitFor();
  await page.getByTitle('Comentar').click();
  await expect(page.getByLabel('Seu comentário')).toBeFocused();
  await page.keyboard.type('Cheguei agora');
  const send = page.getByRole('button', { name: 'Enviar' });
  await send.press('Enter');
  await page.locator('.comment').getByText('Cheguei agora').waitFor();
  await expect(send).toBeFocused();
  const [sent, field] = await Promise.all([page.locator('.comment').last().boundingBox(), page.getByLabel('Seu comentário').boundingBox()]);
  expect(Number(sent?.y) + Number(sent?.height)).toBeLessThanOrEqual(Number(field?.y));
});
