import { writeFileSync } from 'node:fs';
import type { Route } from '@playwright/test';
import { type Account, expect, signIn, test } from '../support/fixtures';

test.use({ demo: true });

/** Writes to the network as a member; gives the conversation's number. */
async function writeToNetwork({ context }: Account, body: string): Promise<number> {
  const { oficial } = await (await context.request.get('/api/vorale')).json();
  const { convId } = await (await context.request.post('/api/conversations', { data: { sub: oficial.sub } })).json();
  const reply = await context.request.post(`/api/conversations/${convId}/messages`, { data: { body } });
  expect(reply.ok(), await reply.text()).toBe(true);
  return convId;
}

const messagesOf = async ({ context }: Account, id: number) =>
  (await (await context.request.get(`/api/conversations/${id}/messages`)).json()).messages as {
    body: string;
    kind: string;
    sender_sub: string;
  }[];

test('a question to the network is answered by the staff, as the network', async ({ account, staff, changeTown }, info) => {
  const ana = await account('Ana Pergunta');
  const id = await writeToNetwork(ana, 'Como troco de cidade?');
  const { page } = await staff('gerente');
  await page.goto('/admin');
  await expect(page.getByRole('tab', { name: 'Devu Vave' })).toContainText(/\(\d+\)/);
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  await page.locator('#papo-lista').getByRole('button', { name: 'Ana Pergunta' }).click();
  await expect(page.locator('#papo-dono')).toHaveText('respondendo como Voralê');
  await expect(page.locator('#papo-msgs')).toContainText('Como troco de cidade?');

  const field = page.getByRole('textbox', { name: 'Mensagem' });
  await field.fill('Toque no nome da cidade, no alto.');
  await changeTown('UPDATE sessions SET staff_until = 1');
  await page.getByRole('button', { name: 'Atualizar', exact: true }).first().click();
  await signIn(page, 'gerente', 'vorale123');
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  await page.locator('#papo-lista').getByRole('button', { name: 'Ana Pergunta' }).click();
  await expect(field, 'begun before the sign-in ended').toHaveValue('Toque no nome da cidade, no alto.');
  await field.press('Enter');
  await expect(page.locator('#papo-msgs')).toContainText('Toque no nome da cidade, no alto.');
  await expect(field).toHaveValue('');

  const picker = page.locator('#papo-arquivo');
  await picker.setInputFiles({ name: 'foto.gif', mimeType: 'image/gif', buffer: Buffer.from('GIF89a') });
  await expect(page.getByText('Envie imagem (JPG, PNG, WebP) ou documento PDF.')).toBeVisible();
  const guide = info.outputPath('guia.pdf');
  writeFileSync(guide, '%PDF-1.4\n');
  await page.context().route('**/api/upload', (route) => route.abort(), { times: 1 });
  await picker.setInputFiles(guide);
  await expect(page.getByText('Falha ao enviar o arquivo.')).toBeVisible();
  const loseAnswer = async (route: Route) => {
    if (route.request().method() === 'POST') await route.fetch().then(() => route.abort());
    else await route.continue();
  };
  await page.context().route(`**/api/admin/papo/${id}`, loseAnswer);
  await picker.setInputFiles(guide);
  await expect(page.getByText('Sem conexão com a Voralê.')).toBeVisible();
  await page.context().unroute(`**/api/admin/papo/${id}`);
  await picker.setInputFiles(guide); // the same message, not a second one
  await expect(page.locator('#papo-msgs')).toContainText('📄 guia.pdf');
  const isLeft = await page.locator('#papo-msgs').evaluate((log) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['%PDF-1.4\n'], 'mapa.pdf', { type: 'application/pdf' }));
    return log.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }));
  });
  expect(isLeft, 'the browser leaves the panel to show what was dropped').toBe(false);
  await page.getByRole('dialog').getByRole('button', { name: 'Enviar' }).click();
  await expect(page.locator('#papo-msgs')).toContainText('📄 mapa.pdf');

  const { oficial } = await (await ana.context.request.get('/api/vorale')).json();
  const received = (await messagesOf(ana, id)).filter(({ sender_sub }) => sender_sub === oficial.sub);
  expect(received.map(({ kind }) => kind)).toEqual(['text', 'file', 'file']);
});

test('the staff open no conversation between members', async ({ resident, staff }) => {
  const marina = await resident('marina');
  const { conversations } = await (await marina.context.request.get('/api/conversations')).json();
  const { context } = await staff('admin');
  const statuses: Record<string, number> = {};
  for (const { id, peer_name } of conversations) {
    const read = await context.request.get(`/api/admin/papo/${id}`);
    const write = await context.request.post(`/api/admin/papo/${id}`, { data: { texto: 'Oi' } });
    expect.soft(write.status(), peer_name).toBe(read.status());
    statuses[peer_name] = read.status();
  }
  const { Voralê: network, ...others } = statuses;
  expect(network).toBe(200);
  expect(new Set(Object.values(others))).toEqual(new Set([404]));
});

test('somebody archived still reaches the staff, and what a suspended person wrote can be read, not answered', async ({
  account,
  staff,
}) => {
  const ana = await account('Ana Arquivada');
  const { context, page } = await staff('gerente');
  const change = (what: string, data: object) => context.request.post(`/api/admin/users/${ana.user.sub}/${what}`, { data });
  expect((await change('archive', { arquivar: true })).ok()).toBe(true);
  const id = await writeToNetwork(ana, 'Por que ninguém me acha?');
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  await page.locator('#papo-lista').getByRole('button', { name: 'Ana Arquivada' }).click();
  await page.getByRole('textbox', { name: 'Mensagem' }).fill('Vamos olhar.');
  await page.getByRole('button', { name: 'Enviar', exact: true }).click();
  await expect.poll(async () => (await messagesOf(ana, id)).map(({ body }) => body)).toContain('Vamos olhar.');

  expect((await change('block', { reason: '' })).ok()).toBe(true);
  await page.getByRole('textbox', { name: 'Mensagem' }).fill('Está aí?');
  await page.getByRole('button', { name: 'Enviar', exact: true }).click();
  await expect(page.getByText('A conta de Ana Arquivada está bloqueada')).toBeVisible();
  await page.reload();
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  await page.getByRole('button', { name: 'Falar com alguém' }).click();
  await page.getByRole('searchbox', { name: 'Buscar pessoa' }).fill('arquivada');
  await page.locator('#papo-resultados').getByRole('button', { name: 'Ana Arquivada' }).click();
  await expect(page.locator('#papo-msgs')).toContainText('Por que ninguém me acha?');
});

test('an answer reaches the person on the screen, however late the other conversation comes', async ({ account, staff }) => {
  const [ana, beto] = [await account('Ana Demora'), await account('Beto Ligeiro')];
  const [late, fast] = [await writeToNetwork(ana, 'Sou a Ana'), await writeToNetwork(beto, 'Sou o Beto')];
  const { page, context } = await staff('gerente');
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  await context.route(`**/api/admin/papo/${late}`, async (route) => {
    await held;
    await route.continue();
  });
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  await page.locator('#papo-lista').getByRole('button', { name: 'Ana Demora' }).click();
  const field = page.getByRole('textbox', { name: 'Mensagem' });
  await expect(field).toBeDisabled();
  await page.locator('#papo-lista').getByRole('button', { name: 'Beto Ligeiro' }).click();
  await expect(page.locator('#papo-msgs')).toContainText('Sou o Beto');
  const reply = page.waitForResponse(`**/api/admin/papo/${late}`);
  release();
  await (await reply).finished();
  await field.fill('Oi, Beto');
  await field.press('Enter');
  await expect(page.locator('#papo-msgs')).toContainText('Oi, Beto');
  await expect(page.locator('#papo-titulo')).toContainText('Beto Ligeiro');
  expect((await messagesOf(beto, fast)).map(({ body }) => body)).toEqual(['Sou o Beto', 'Oi, Beto']);
  expect(await messagesOf(ana, late)).toHaveLength(1);
});

test('what cannot be read again is neither lost nor up to date', async ({ account, staff }) => {
  const ana = await account('Ana Túnel');
  await writeToNetwork(ana, 'Alguém aí?');
  const { page, context } = await staff('gerente');
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  await page.locator('#papo-notifs p', { hasText: 'Ana Túnel' }).getByRole('button', { name: 'abrir' }).click();
  await expect(page.locator('#papo-msgs')).toContainText('Alguém aí?');
  await expect(page.locator('#papo-titulo'), 'it stands above the notices').toBeInViewport();
  await context.route(/\/api\/admin\/papo/, (route) => (route.request().method() === 'GET' ? route.abort() : route.continue()));
  await page.getByRole('textbox', { name: 'Mensagem' }).fill('Estamos.');
  await page.getByRole('button', { name: 'Enviar', exact: true }).click();
  await expect(page.getByText('Mensagem enviada.')).toBeVisible();
  await page.getByRole('region', { name: 'Conversas' }).getByRole('button', { name: 'Atualizar' }).click();
  await expect(page.locator('#papo-lista')).toContainText('Sem conexão com a Voralê.');
  await expect(page.getByText('Devu Vave atualizado.')).toHaveCount(0);
  await context.unrouteAll();
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.locator('#papo-msgs')).toContainText('Estamos.');
});

test('"Falar com alguém" finds a person and begins one conversation with them', async ({ account, staff }) => {
  const ana = await account('Ana Procurada');
  const { page } = await staff('gerente');
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Devu Vave' }).click();
  for (const state of ['começar conversa', 'conversa já iniciada']) {
    await page.getByRole('button', { name: 'Falar com alguém' }).click();
    await page.getByRole('searchbox', { name: 'Buscar pessoa' }).fill('Procurada');
    const found = page.locator('#papo-resultados').getByRole('button', { name: 'Ana Procurada' });
    await expect(found).toContainText(state);
    await found.click();
    await expect(page.locator('#papo-titulo')).toContainText('Ana Procurada');
  }
  await page.getByRole('textbox', { name: 'Mensagem' }).fill('Bem-vinda!');
  await page.getByRole('button', { name: 'Enviar', exact: true }).click();
  await expect(page.locator('#papo-msgs')).toContainText('Bem-vinda!');
  const { conversations } = await (await ana.context.request.get('/api/conversations')).json();
  expect(conversations).toHaveLength(1);
});
