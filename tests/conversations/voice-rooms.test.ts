import { expect, test } from '../support/fixtures';
import { holdPermission, openMicrophones, voices, watchMedia, withWebRtc } from '../support/sound';
import { befriend, dial, expectVoices, loseEvents, loseOnce, openVoiceCard, press, ready, sendSignal, voiceGroup } from './calling';

test.use({ demo: true });
test.use(withWebRtc);

test('three people talk in a voice room, each when it is their turn', async ({ someone, resident, account }) => {
  test.slow();
  const [marina, caio, helena] = [await resident('marina'), await someone('Caio'), await someone('Helena')];
  const grupo = await voiceGroup(marina, caio, helena);
  for (const person of [marina, caio, helena]) await watchMedia(person);
  const [marinasCard, caiosCard] = await Promise.all([
    openVoiceCard(marina.page, grupo),
    openVoiceCard(caio.page, grupo),
    openVoiceCard(helena.page, grupo),
  ]);
  const waits = caio.page.waitForRequest(/voz\/poll.*espera=1/);
  for (const { page } of [marina, caio]) await press(page, 'Entrar na sala de voz');
  await waits; // at the server, which answers as soon as somebody speaks: the first word would be lost
  const grantMicrophone = await holdPermission(helena.page); // the others connect while her prompt is still open
  await press(helena.page, 'Entrar na sala de voz');
  await caio.page.waitForFunction(() => window.mediaLog.connections.length === 2);
  await grantMicrophone();
  await expect(caiosCard).toContainText('3 na sala · 0 de 2 falando');
  await caio.page.waitForFunction(() => window.mediaLog.connections.every(({ connectionState }) => connectionState === 'connected'));
  expect(await voices(caio.page)).toBe(0);

  // Her browser can be made to send without having the floor. It is not played.
  const openByHand = (isOpen: boolean) =>
    helena.page.evaluate((enabled) => {
      for (const { track } of window.mediaLog.microphones) track.enabled = enabled;
    }, isOpen);
  await openByHand(true);
  expect(await voices(caio.page)).toBe(0);
  await openByHand(false);

  await press(marina.page, 'Abrir minha voz');
  for (const { page } of [caio, helena]) await expectVoices(page, 1);
  expect(await voices(marina.page)).toBe(0);

  await press(helena.page, 'Pedir a vez');
  await expect(caiosCard).toContainText('1. Helena');
  await press(caio.page, 'Pedir a vez');
  await expect(caiosCard).toContainText('Na fila · 2º — cancelar');
  const giveVoice = (name: string) => marinasCard.getByRole('listitem').filter({ hasText: name }).getByRole('button', { name: 'Dar voz' });
  await helena.page.getByRole('link', { name: 'Início' }).first().click();
  await giveVoice('Helena').click();
  await expect(helena.page.getByText('Sua voz está aberta na sala de voz.')).toBeVisible();
  await expectVoices(caio.page, 2);
  await giveVoice('Caio').click();
  await expect(marinasCard).toContainText('Já falam 2 pessoas.');

  // The strip above the messages says the same, and leads back to the room.
  await marina.page.getByRole('tab', { name: 'Conversa' }).click();
  await expect(marina.page.locator('#grupo-voz-strip')).toContainText('2 falando');
  await press(marina.page, 'Ver sala');
  await expect(marinasCard).toBeVisible();

  await loseOnce(marina.page, 'sair', 'request');
  await press(marina.page, 'Sair da sala');
  await expect(caiosCard).toContainText('2 na sala · 1 de 2 falando');
  expect(await openMicrophones(marina.page)).toBe(0);

  // A second page takes the person's place; the first one releases the microphone.
  const enter = { data: { tipo: 'sala', acao: 'entrar', grupo } };
  await caio.context.request.post('/api/voz/sinal', enter);
  await expect(caiosCard).toContainText('Você ainda não entrou.');
  expect(await openMicrophones(caio.page)).toBe(0);

  const stranger = await account('Rafael');
  expect((await stranger.context.request.post('/api/voz/sinal', enter)).status()).toBe(403);
});

test('a voice room and a private call never hear each other', { tag: '@long' }, async ({ someone, resident }) => {
  test.slow();
  const [marina, ana, beto] = [await resident('marina'), await someone('Ana'), await someone('Beto')];
  const grupo = await voiceGroup(marina, ana);
  await befriend(ana, beto);
  for (const person of [marina, ana, beto]) await watchMedia(person);
  const [card] = await Promise.all([openVoiceCard(marina.page, grupo), openVoiceCard(ana.page, grupo), ready(beto.page)]);
  for (const { page } of [marina, ana]) await press(page, 'Entrar na sala de voz');
  await press(marina.page, 'Abrir minha voz');
  await press(marina.page, 'Abrir voz');
  for (const { page } of [marina, ana]) await expectVoices(page, 1);

  await dial(beto, ana);
  await press(ana.page, 'Atender');
  await expectVoices(beto.page, 1);
  await expectVoices(marina.page, 0);
  await expectVoices(ana.page, 1); // Beto, and not Marina

  // Not even when the moderator opens her voice again.
  await expect(card).toContainText('1 de 2 falando');
  const delivered = ana.page.waitForResponse(async (reply) => reply.url().includes('/voz/poll') && /"estado"/.test(await reply.text()));
  await press(marina.page, 'Abrir voz');
  await delivered;
  await expectVoices(beto.page, 1);
  expect(await voices(marina.page)).toBe(0);

  await press(beto.page, 'Desligar');
  for (const { page } of [marina, ana]) await expectVoices(page, 1);

  // Nor when she answers in another tab.
  const secondTab = await ready(await ana.context.newPage());
  await dial(beto, ana);
  await press(secondTab, 'Atender');
  await expectVoices(beto.page, 1);
  for (const { page } of [marina, ana]) await expectVoices(page, 0);
  await secondTab.close();
  await expectVoices(ana.page, 1);
});

test('a page that never gets a room’s events is silenced and let go all the same', async ({ someone, resident }) => {
  test.slow();
  const [marina, caio] = [await resident('marina'), await someone('Caio')];
  const grupo = await voiceGroup(marina, caio);
  for (const person of [marina, caio]) await watchMedia(person);
  const [, card] = await Promise.all([openVoiceCard(marina.page, grupo), openVoiceCard(caio.page, grupo)]);
  for (const { page } of [marina, caio]) await press(page, 'Entrar na sala de voz');
  await press(marina.page, 'Abrir voz');
  await expectVoices(marina.page, 1);

  await loseEvents(caio.page);
  await press(marina.page, 'Silenciar');
  await expectVoices(marina.page, 0);
  await expect(card).toContainText('2 na sala · 0 de 2 falando');
  await sendSignal(caio, 'sair', { tipo: 'sala', grupo }); // as the server does after a long time offline
  await expect(card).toContainText('Você ainda não entrou.');
  expect(await openMicrophones(caio.page)).toBe(0);
});

test('somebody who is removed from the group loses the room and its card', async ({ someone, resident }) => {
  const [marina, caio] = [await resident('marina'), await someone('Caio')];
  const grupo = await voiceGroup(marina, caio);
  await watchMedia(caio);
  const card = await openVoiceCard(caio.page, grupo);
  await press(caio.page, 'Entrar na sala de voz');
  await expect.poll(() => openMicrophones(caio.page)).toBe(1);
  await marina.context.request.delete(`/api/groups/${grupo}/membros/${caio.user.sub}`);
  await expect(card).toBeHidden();
  await expect.poll(() => openMicrophones(caio.page)).toBe(0);
});

test('somebody who is blocked stops hearing whoever blocked them', async ({ someone, resident }) => {
  const [marina, caio] = [await resident('marina'), await someone('Caio')];
  const grupo = await voiceGroup(marina, caio);
  for (const person of [marina, caio]) await watchMedia(person);
  await Promise.all([openVoiceCard(marina.page, grupo), openVoiceCard(caio.page, grupo)]);
  for (const { page } of [marina, caio]) await press(page, 'Entrar na sala de voz');
  await press(marina.page, 'Abrir minha voz');
  await expectVoices(caio.page, 1);

  await marina.context.request.post('/api/blocks', { data: { sub: caio.user.sub } });
  await expectVoices(caio.page, 0);
  await marina.context.request.delete(`/api/blocks/${caio.user.sub}`);
  await expectVoices(caio.page, 1);
});
