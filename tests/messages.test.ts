import type { Page } from '@playwright/test';
import { expect, type Person, test } from './town';

/** Begins the conversation of two people and gives its address. */
async function conversation(one: Person, other: Person) {
  const reply = await one.context.request.post('/api/conversations', { data: { sub: other.user.sub } });
  return `/devu-vave/${(await reply.json()).convId}`;
}

const field = (page: Page) => page.getByRole('textbox', { name: 'Mensagem' });
const messages = (page: Page) => page.locator('#dm-messages .bubble');

async function write(page: Page, text: string) {
  await field(page).fill(text);
  await field(page).press('Enter');
}

test('two people find each other, write, and see what the other has read', async ({ someone }) => {
  const ana = await someone('Ana Prado');
  const beto = await someone('Beto Lins');
  await beto.page.goto('/');
  await ana.page.goto('/devu-vave');
  await expect(ana.page.getByText('Nenhuma conversa ainda')).toBeVisible();
  await ana.page.locator('#pr-fab').click();
  await ana.page.getByRole('searchbox', { name: 'Buscar pessoa' }).fill('beto l');
  await ana.page.getByRole('button', { name: 'Beto Lins' }).click();
  await expect(ana.page.getByText('Sem mensagens ainda')).toBeVisible();
  await write(ana.page, 'Oi, Beto!\nTudo bem? 🇧🇷');
  const first = messages(ana.page).first();
  await expect(first).toContainText('Tudo bem?');
  await expect(first.locator('.tick')).toHaveText('✓');

  await beto.page.reload();
  await expect(beto.page.locator('#dm-badge')).toHaveText('1');
  await beto.page.getByRole('link', { name: 'Devu Vave, 1 não lida' }).click();
  await beto.page.getByRole('link', { name: 'Ana Prado' }).click();
  await expect(messages(beto.page)).toHaveCount(1);
  await expect(beto.page.locator('#dm-badge')).toBeHidden();
  await expect(first.locator('.tick')).toHaveText('✓✓');

  await messages(beto.page).getByRole('button', { name: 'Responder' }).click();
  await field(beto.page).pressSequentially('Tudo');
  await expect(ana.page.getByText('digitando…')).toBeVisible();
  await field(beto.page).press('Enter');
  await expect(messages(ana.page).last()).toContainText('VocêOi, Beto! Tudo bem?');
  await expect(ana.page.getByText('digitando…')).toBeHidden();
});

test('over a line that loses and delays, every message is there once and in order', async ({ someone }) => {
  test.slow();
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const address = await conversation(ana, beto);
  for (const { page, context } of [ana, beto]) {
    await page.goto(address);
    await context.route('**/api/conversations/*/messages*', async (route) => {
      const luck = Math.random();
      if (luck < 0.15) return route.abort(); // the request is lost
      if (luck < 0.3) await new Promise((resolve) => setTimeout(resolve, 2500 * Math.random()));
      const reply = await route.fetch();
      if (luck > 0.85) return route.abort(); // the answer is lost
      await route.fulfill({ response: reply });
    });
  }
  const said = (name: string) => Array.from({ length: 100 }, (_, i) => `${name} ${i}`);
  await Promise.all(
    [ana, beto].map(async ({ page, user }) => {
      for (const text of said(user.name)) await write(page, text);
    }),
  );
  for (const { page } of [ana, beto]) {
    await expect(messages(page)).toHaveCount(200, { timeout: 90_000 });
    await expect(page.locator('#pr-outbox')).toBeHidden();
    const texts = await messages(page).locator('.text').allTextContents();
    for (const name of ['Ana', 'Beto']) expect(texts.filter((text) => text.startsWith(name))).toEqual(said(name));
  }
  expect(await messages(ana.page).locator('.text').allTextContents()).toEqual(await messages(beto.page).locator('.text').allTextContents());
});
