import { expect, test } from '../support/fixtures';
import { openMicrophones, ready, talking, voices, watch } from '../support/sound';

test.use({ demo: true });
test.use(talking);

test('three people talk in a voice room, each when it is their turn', async ({ guest }) => {
  test.slow();
  /** Somebody of the town in front of the group's voice card. */
  async function arrive(login: string, late = 0) {
    const visitor = await guest();
    const { context, page } = visitor;
    await context.request.post('/api/auth/login', { data: { login, senha: 'vorale123' } });
    await watch(visitor, late);
    const { groups } = await (await context.request.get('/api/groups?tipo=privada&meus=1')).json();
    const grupo: number = groups.find(({ name }: { name: string }) => name === 'Vizinhos da Rua do Sol').id;
    await ready(page, `/grupos/${grupo}`);
    await page.getByRole('tab', { name: 'Sala de voz do grupo' }).click();
    const card = page.locator('#grupo-voz');
    const press = (name: string) => card.getByRole('button', { name }).first().click();
    return { page, context, grupo, press, card };
  }
  const marina = await arrive('marina');
  const caio = await arrive('caio');
  const helena = await arrive('helena', 2000); // others connect while she is still asked for her microphone
  for (const { press } of [marina, caio, helena]) await press('Entrar na sala de voz');
  await expect(caio.card).toContainText('3 na sala · 0 de 2 falando');
  expect(await voices(caio.page)).toBe(0);

  await marina.press('Abrir minha voz');
  for (const { page } of [caio, helena]) await expect.poll(() => voices(page)).toBe(1);
  expect(await voices(marina.page)).toBe(0);

  await helena.press('Pedir a vez');
  await caio.press('Pedir a vez');
  await expect(caio.card).toContainText('Na fila · 2º — cancelar');
  await marina.card.getByRole('button', { name: 'Dar voz' }).last().click(); // hers
  await expect.poll(() => voices(caio.page)).toBe(2);
  await marina.press('Dar voz');
  await expect(marina.card).toContainText('Já falam 2 pessoas.');

  // Above the messages a line tells the same, and leads back to the room.
  await marina.page.getByRole('tab', { name: 'Conversa' }).click();
  await expect(marina.page.locator('#grupo-voz-strip')).toContainText('2 falando');
  await marina.page.getByRole('button', { name: 'Ver sala' }).click();
  await expect(marina.card).toBeVisible();

  await helena.press('Sair da sala');
  await expect(caio.card).toContainText('2 na sala · 1 de 2 falando');
  await expect.poll(() => openMicrophones(helena.page)).toBe(0);

  // A second page takes the person's place; the first one lets go of the microphone.
  await caio.context.request.post('/api/voz/sinal', { data: { tipo: 'sala', acao: 'entrar', grupo: caio.grupo } });
  await expect(caio.card).toContainText('Você ainda não entrou.');
  expect(await openMicrophones(caio.page)).toBe(0);

  const rafael = await guest();
  await rafael.context.request.post('/api/auth/login', { data: { login: 'rafael', senha: 'vorale123' } });
  const refused = await rafael.context.request.post('/api/voz/sinal', { data: { tipo: 'sala', acao: 'entrar', grupo: caio.grupo } });
  expect(refused.status()).toBe(403);
});
