import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';
import { type Screen, testScreens } from '../support/screens';
import { sendSignal } from './calling';

const PHONE = { viewport: { width: 390, height: 844 } };

const tap = (page: Page, name: string) => page.getByRole('button', { name }).click();
const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
const dialog = (page: Page) => page.getByRole('dialog');

/** Headless browsers refuse notifications; a phone has not been asked yet. */
const undecidedAboutPush = (page: Page) =>
  page.addInitScript(() => Object.defineProperty(Notification, 'permission', { value: 'default' }));

async function openConversation(page: Page, name: string) {
  await page.locator('#dm-list').getByRole('link', { name }).click();
  await expect(page.locator('#dm-messages .bubble').first()).toBeVisible();
  await expect(page.locator('#pr-peer-name')).toContainText(name);
}

async function openRoom(page: Page) {
  await page.getByRole('link', { name: 'Recife sem alagar' }).click();
  await tap(page, 'Entrar com meu perfil');
  await expect(page.getByRole('article').first()).toBeAttached();
}

async function openGroup(page: Page) {
  await openTab(page, 'Meus grupos');
  await page.getByRole('link', { name: 'Vizinhos da Rua do Sol' }).click();
  await expect(page.getByRole('article').first()).toBeAttached();
}

const inConversation = (name: string, peer: string, then?: Screen['open'], more?: Partial<Screen>): Screen => ({
  name,
  at: '/devu-vave',
  root: '#view-conversa',
  async open(page, town) {
    await openConversation(page, peer);
    await then?.(page, town);
  },
  ...more,
});

const inRoom = (name: string, enter: typeof openRoom, then?: Screen['open'], more?: Partial<Screen>): Screen => ({
  name,
  at: '/grupos',
  root: '#view-grupo',
  async open(page, town) {
    await enter(page);
    await then?.(page, town);
  },
  ...more,
});

const openMessageOptions = (page: Page) => page.getByRole('button', { name: 'Opções da mensagem' }).last().click();

testScreens([
  {
    name: 'conversation list',
    at: '/devu-vave',
    prepare: undecidedAboutPush,
    open: (page) => page.locator('#dm-list .row').first().waitFor(),
    root: '#view-mensagens .list-pane',
  },
  {
    name: 'conversation list of a guest',
    as: null,
    at: '/devu-vave',
    open: (page) => page.getByText('Entre para conversar').waitFor(),
    root: '#view-mensagens .list-pane',
    userText: false,
  },
  {
    name: 'contacts',
    at: '/devu-vave',
    async open(page) {
      await tap(page, 'Buscar pessoa no Devu Vave');
      await page.locator('[data-contact]').first().waitFor();
    },
    root: '#pr-new-panel',
  },
  inConversation('direct messages', 'Rafael', undefined, { root: '#dm-messages' }),
  inConversation(
    'conversation with a reply and quick replies',
    'Bia',
    async (page) => {
      await page.getByRole('button', { name: 'Responder' }).first().click();
      await tap(page, 'Respostas rápidas');
    },
    { prepare: undecidedAboutPush },
  ),
  inConversation('emoji drawer', 'Caio', (page) => tap(page, 'Emojis')),
  inConversation('attachment drawer', 'Helena', (page) => tap(page, 'Anexar')),
  inConversation('recording a voice note', 'Helena', async (page) => {
    await tap(page, 'Gravar voz');
    await page.getByRole('timer').waitFor();
  }),
  ...[
    { name: 'viewer with a photo', as: 'marina', peer: 'Bia', shows: 'img' },
    { name: 'viewer with a voice note', as: 'caio', peer: 'João', shows: '.voice-note' },
  ].map(({ name, as, peer, shows }) =>
    inConversation(
      name,
      peer,
      async (page) => {
        await tap(page, 'toque para abrir uma vez');
        await dialog(page).locator(shows).waitFor();
      },
      { as, root: dialog, userText: false },
    ),
  ),

  {
    name: 'open rooms',
    at: '/grupos',
    open: (page) => page.locator('#salas-list .row').first().waitFor(),
    root: '#view-grupos .list-pane',
  },
  {
    name: 'own groups and invitations',
    at: '/grupos',
    async open(page) {
      await openTab(page, 'Meus grupos');
      await page.getByRole('button', { name: 'Aceitar' }).waitFor();
    },
    root: '#view-grupos .list-pane',
  },
  { name: 'new room', at: '/grupos', open: (page) => tap(page, 'Criar sala'), root: dialog, userText: false },
  {
    name: 'new private group',
    at: '/grupos',
    async open(page) {
      await openTab(page, 'Meus grupos');
      await tap(page, 'Criar grupo privado');
    },
    root: dialog,
    userText: false,
  },
  { name: 'entering a room', at: '/grupos/1', root: '#view-grupo', open: (page) => page.getByLabel('Apelido').waitFor() },
  {
    name: 'entering a room as a guest',
    as: null,
    at: '/grupos/1',
    root: '#view-grupo',
    open: (page) => page.getByLabel('Apelido').waitFor(),
  },
  inRoom('room', openRoom),
  inRoom('options of a message', openRoom, openMessageOptions, { root: dialog }),
  inRoom('reasons for a report', openRoom, async (page) => {
    await openMessageOptions(page);
    await tap(page, 'Denunciar');
    await tap(page, 'Emojis');
  }),
  inRoom('who is in a room', openRoom, (page) => openTab(page, 'Quem está na sala'), { root: '#grupo-membros' }),
  inRoom('private group', openGroup),
  inRoom('about a group', openGroup, (page) => tap(page, 'Sobre e opções'), { root: dialog }),
  inRoom('meetups', openGroup, (page) => openTab(page, 'Encontros do grupo'), { root: '#grupo-encontros' }),
  inRoom('members', openGroup, (page) => openTab(page, 'Membros do grupo'), { root: '#grupo-membros' }),
  inRoom('administration', openGroup, (page) => openTab(page, 'Administração do grupo'), { root: '#grupo-admin' }),

  {
    name: 'bell',
    async open(page) {
      await tap(page, 'Notificações');
      await page.locator('#notif-list .row').first().waitFor();
    },
    root: '#notif-panel',
  },
]);

test('on a phone, conversations begin by 240 px and one’s own groups are one tap from the top', async ({ resident }) => {
  const { page, user } = await resident('marina', PHONE);
  const firstRowTop = async () => (await page.locator('#dm-list .row').first().boundingBox())?.y;

  await page.goto('/grupos');
  const tab = page.getByRole('tab', { name: 'Meus grupos 1 convite' });
  await expect(tab).toBeInViewport();
  await tab.click();
  await expect(page.getByRole('button', { name: 'Aceitar' })).toBeInViewport();
  await expect(page.getByRole('link', { name: 'Vizinhos da Rua do Sol' })).toBeInViewport();

  await undecidedAboutPush(page);
  await page.goto('/devu-vave');
  await expect(page.getByRole('button', { name: 'Ativar agora' })).toBeInViewport();
  expect(await firstRowTop()).toBeLessThanOrEqual(240);
  await expect(page.getByRole('button', { name: 'Nova conversa' })).toHaveCount(1);

  const caio = await resident('caio');
  const { chamada: id } = await sendSignal(caio, 'ligar', { para: user.sub });
  await sendSignal(caio, 'cancelar', { id });
  await page.reload();
  await expect(page.locator('#pr-missed-calls')).toBeVisible();
  expect(await firstRowTop(), 'with a missed call').toBeLessThanOrEqual(240);

  await page.goto('/grupos');
  await expect(page.locator('#pr-call-alert')).toBeVisible();
  await tab.click({ timeout: 5000 }); // the alert covers neither these tabs nor a group's
  await page.getByRole('link', { name: 'Vizinhos da Rua do Sol' }).click();
  await page.getByRole('tab', { name: 'Membros do grupo' }).click({ timeout: 5000 });
});
