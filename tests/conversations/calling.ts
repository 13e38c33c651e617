import type { Page } from '@playwright/test';
import { type Account, expect, type Person } from '../support/fixtures';
import { voices, watchMedia } from '../support/sound';

/** Only people who follow each other may call. */
export async function befriend(...people: Account[]) {
  for (const one of people)
    for (const other of people) if (one !== other) await one.context.request.post(`/api/users/${other.user.sub}/follow`);
}

/** Opens an address, and waits until calls can arrive there. */
export async function ready(page: Page, address = '/') {
  const polled = page.waitForResponse('**/api/voz/poll?desde=agora*');
  await page.goto(address);
  await polled;
  return page;
}

/** Makes people friends, each with a watched page on which calls can arrive. */
export async function readyToTalk(...people: Person[]) {
  await befriend(...people);
  for (const person of people) await watchMedia(person);
  await Promise.all(people.map(({ page }) => ready(page)));
}

export const dial = ({ page }: Person, { user }: Person) => page.evaluate(({ sub, name }) => void window.Voz?.ligar(sub, name, null), user);

/** Sends a signal without a page, and gives the server's reply. */
export const sendSignal = async ({ context }: Account, acao: string, fields: object) =>
  (await context.request.post('/api/voz/sinal', { data: { tipo: 'ligacao', acao, ...fields } })).json();

export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

export const expectVoices = (page: Page, count: number) => expect.poll(() => voices(page)).toBe(count);

/** One calls, the other answers, and both hear each other. */
export async function connect(caller: Person, callee: Person) {
  await dial(caller, callee);
  await press(callee.page, 'Atender');
  for (const { page } of [caller, callee]) await expectVoices(page, 1);
}

export async function conversationOf({ context }: Account, { user }: Account): Promise<number> {
  return (await (await context.request.post('/api/conversations', { data: { sub: user.sub } })).json()).convId;
}

/** Loses the next signal with this step: the request, or only the server's answer to it. */
export async function loseOnce(page: Page, acao: string, what: 'request' | 'answer') {
  let lost = false;
  await page.route('**/api/voz/sinal', async (route) => {
    if (lost || route.request().postDataJSON().acao !== acao) return route.fallback();
    lost = true;
    if (what === 'answer') await route.fetch();
    await route.abort();
  });
}

/** From now until the returned function is called, whatever the server queues for the page is lost, as in a restart. */
export async function loseEvents(page: Page) {
  let losing = true;
  const skipQueue = (url: string) => url.replace(/desde=\d+/, 'desde=agora').replace('&espera=1', '');
  await page.route('**/api/voz/poll*', (route) => route.continue(losing ? { url: skipQueue(route.request().url()) } : {}));
  for (let i = 0; i < 2; i++) await page.waitForRequest('**/api/voz/poll*');
  return () => {
    losing = false;
  };
}

/** Creates a private group with a voice room, and gives its id. The owner needs the badge, as Marina of the demo town has. */
export async function voiceGroup(owner: Account, ...members: Account[]): Promise<number> {
  const data = { name: 'Vizinhos', tipo: 'privada', city: 'recife-pe', voz: true };
  const { id } = await (await owner.context.request.post('/api/groups', { data })).json();
  for (const { context, user } of members) {
    await context.request.post(`/api/groups/${id}/join`);
    await expect(await owner.context.request.post(`/api/groups/${id}/pedidos/${user.sub}/aprovar`)).toBeOK();
  }
  return id;
}

/** Opens a group's page at its voice card. */
export async function openVoiceCard(page: Page, group: number) {
  await ready(page, `/grupos/${group}`);
  await page.getByRole('tab', { name: 'Sala de voz do grupo' }).click();
  return page.locator('#grupo-voz');
}
