import type { Page } from '@playwright/test';
import { type Account, expect, type Town } from '../support/fixtures';
import { testScreens } from '../support/screens';
import { conversationOf, openVoiceCard, press, sendSignal, voiceGroup } from './calling';

/** The person in front of the screen. */
const viewer = async (page: Page): Promise<Account> => ({
  context: page.context(),
  user: (await (await page.request.get('/api/session')).json()).user,
});

/** Caio calls the viewer, and gives up if `missed`. */
async function incomingCall(page: Page, { resident }: Town, missed = false) {
  const [marina, caio] = [await viewer(page), await resident('caio')];
  const { chamada: id } = await sendSignal(caio, 'ligar', { para: marina.user.sub });
  expect(id, 'they follow each other').toBeTruthy();
  if (missed) await sendSignal(caio, 'cancelar', { id });
  return { id, conversation: await conversationOf(marina, caio) };
}

async function openCall(page: Page, town: Town, missed = false) {
  await page.goto(`/?chamada=${(await incomingCall(page, town, missed)).id}`);
}

/** The viewer in a voice room of her own, where one speaks, one waits for the floor and one listens. */
async function enterVoiceRoom(page: Page, { resident }: Town) {
  const others = [await resident('caio'), await resident('helena'), await resident('rafael')];
  const grupo = await voiceGroup(await viewer(page), ...others);
  await openVoiceCard(page, grupo);
  await press(page, 'Entrar na sala de voz');
  await page.getByRole('button', { name: 'Sair da sala' }).waitFor();
  for (const person of others) await sendSignal(person, 'entrar', { tipo: 'sala', grupo });
  for (const person of others.slice(0, 2)) await sendSignal(person, 'pedir', { tipo: 'sala', grupo });
  await expect(page.getByRole('button', { name: 'Dar voz' })).toHaveCount(2);
  await page.getByRole('button', { name: 'Dar voz' }).first().click();
  await page.getByRole('button', { name: 'Silenciar' }).waitFor();
}

testScreens([
  { name: 'ringing', open: openCall, root: '#voz-overlay:has(.ringing)' },
  {
    name: 'call',
    async open(page, town) {
      await openCall(page, town);
      await press(page, 'Atender');
      await press(page, 'Silenciar');
    },
    root: '#voz-overlay',
  },
  { name: 'missed call card', open: (page, town) => openCall(page, town, true), root: '#voz-overlay.alerting' },
  { name: 'missed call alert', prepare: (page, town) => incomingCall(page, town, true), root: '#pr-call-alert' },
  {
    name: 'missed calls',
    at: '/devu-vave',
    prepare: (page, town) => incomingCall(page, town, true),
    open: (page) => page.locator('#pr-missed-calls summary').click(),
    root: '#pr-missed-calls',
  },
  {
    name: 'recent calls',
    async open(page, town) {
      await page.goto(`/devu-vave/${(await incomingCall(page, town, true)).conversation}`);
      await page.locator('#pr-chamadas summary').click();
      await press(page, 'Fechar aviso');
    },
    root: '#pr-chamadas',
  },
  {
    name: 'voice room from outside',
    open: async (page) => openVoiceCard(page, await voiceGroup(await viewer(page))),
    root: '#grupo-voz',
    userText: false,
  },
  { name: 'voice room', open: enterVoiceRoom, root: '#grupo-voz' },
  {
    name: 'voice room strip',
    async open(page, town) {
      await enterVoiceRoom(page, town);
      await page.getByRole('tab', { name: 'Conversa' }).click();
    },
    root: '#grupo-voz-strip',
    userText: false,
  },
]);
