/*
 * Checks notices end to end: the bell and its panel, the switches for kinds of notice, the quiet
 * hours, push delivery and the banner for a new message. Mostly one person acts through the API
 * while another's page is watched. Trouble is staged with page routes, which catch only what the
 * page itself requests. Calls through `context.request` pass them by, so the server can be changed
 * while the page is cut off.
 */
import type { BrowserContext } from '@playwright/test';
import { expect, type Person, publish, test } from '../support/fixtures';
import { startPushService } from '../support/push-service';

/**
 * The accessible name also carries the unread count, so only its beginning is matched.
 */
const bell = ({ page }: Person) => page.getByRole('button', { name: /^Notificações/ });
const panel = ({ page }: Person) => page.getByRole('dialog', { name: 'Notificações' });

/**
 * The reply is not checked here: a refused comment shows up only in what a test expects later.
 */
const comment = ({ context }: Person, post: number, body: string) =>
  context.request.post(`/api/posts/${post}/comments`, { data: { body } });

test('the bell lists what others did, and forgets it only once it was shown', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const post = await publish(ana, { body: 'Bom dia, Recife', city: 'todas' });
  await comment(beto, post, 'Bom dia!');
  await beto.context.request.post(`/api/users/${ana.user.sub}/follow`);
  await ana.page.goto('/');
  // One comment and one follow make 2.
  await expect(bell(ana)).toHaveAccessibleName('Notificações, 2 não lidas');

  // What could not be loaded was not read.
  const lost = (url: URL) => url.pathname === '/api/notifications';
  await ana.page.reload();
  // The predicate compares the whole pathname, so only the list itself fails and longer paths
  // still go through.
  await ana.page.route(lost, (route) => route.abort());
  await ana.page.reload();
  await bell(ana).click();
  await expect(panel(ana)).toContainText('Suas notificações não chegaram agora.');
  await ana.page.unroute(lost);
  await panel(ana).getByRole('button', { name: 'Tentar de novo' }).click();
  // "Nova:" shows that the failed opening left the notice unread. Had it been marked by the tap on
  // the bell, the prefix would be gone by now.
  await expect(panel(ana).getByRole('link', { name: /^Nova: Beto comentou no seu post.*“Bom dia!”/ })).toBeVisible();
  await expect(bell(ana).locator('#notif-badge')).toBeHidden();

  // Written after the feed was loaded with one comment, so the count of 2 below needs fresh data
  // from the server.
  await comment(beto, post, 'De novo');
  await panel(ana).getByRole('link', { name: 'Beto comentou' }).click();
  await expect(panel(ana)).toBeHidden();
  await expect(ana.page).toHaveURL(`/?post=${post}`);
  await expect(ana.page.locator(`#feed [data-post-id="${post}"] [data-do="comment"]`), 'also what came since').toContainText('2');
});

test('switched-off notices are not listed, and only the refused switch is rolled back', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  await comment(beto, await publish(ana, { body: 'Oi', city: 'todas' }), 'Oi, Ana');
  await ana.page.goto('/');
  await bell(ana).click();
  const group = (name: string) => panel(ana).getByRole('switch', { name });
  const row = panel(ana).getByRole('link', { name: 'Beto comentou' });
  await expect(row).toBeVisible();
  // `route.fetch()` lets the server store the change before the page is told 502. With `times: 1`
  // the page's second attempt goes through untouched.
  await ana.page.route('**/api/avisos', (route) => route.fetch().then(() => route.fulfill({ status: 502 })), { times: 1 });
  // Set up before the click so that the reply cannot be missed; `reply.ok()` passes over the 502
  // and waits for the repeated request.
  const sentAgain = ana.page.waitForResponse((reply) => reply.url().endsWith('/api/avisos') && reply.ok());
  await group('Comentários').click();
  await sentAgain;
  await expect(row, 'though the answer was lost').toHaveCount(0);

  let refused = false;
  // The flag is set before answering, so just one request gets the 400 and later ones fall through
  // to the server.
  await ana.page.route('**/api/avisos', (route) => {
    if (refused) return route.fallback();
    refused = true;
    return route.fulfill({ status: 400, json: { error: 'Não deu.' } });
  });
  // Two changes in quick succession: the first is refused, the second accepted. Undoing the first
  // must not take the second back with it.
  await group('Curtidas').click();
  await group('Seguidores').click();
  await expect(group('Curtidas')).toBeChecked();
  await expect(group('Seguidores')).not.toBeChecked();
  // After a reload the switches show what the server stored, not what the page remembered.
  await ana.page.reload();
  await bell(ana).click();
  await expect(group('Curtidas')).toBeChecked();
  for (const name of ['Seguidores', 'Comentários']) await expect(group(name)).not.toBeChecked();
});

test('settings that did not arrive say so, and cannot be saved over', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  // Times are minutes since midnight: 1320 / 60 = 22:00 and 420 / 60 = 07:00, the window expected
  // below.
  await context.request.post('/api/avisos', { data: { desligados: ['curtidas'], silencio_inicio: 1320, silencio_fim: 420 } });
  await page.addInitScript(() => localStorage.setItem('vorale.presenca.visivel', '0')); // else the bell's poll retries by itself
  await page.route('**/api/avisos', (route) => route.abort());
  await page.goto('/configuracoes');
  await expect(page.getByText('Seus avisos não chegaram agora.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Limpar' })).toBeHidden(); // it would send "nothing is switched off" along
  await page.unrouteAll();
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.locator('#cfg-silencio-status')).toContainText('das 22:00 as 07:00');
  await expect(page.getByRole('switch', { name: 'Curtidas' })).not.toBeChecked();

  // Stands for a change made on another device while this page still shows 22:00 to 07:00. The
  // server now holds 23:00 to 09:00; the page alters only the end, so 23:00 must survive next to
  // 08:00.
  await context.request.post('/api/avisos', { data: { desligados: [], alterados: [], silencio_inicio: 1380, silencio_fim: 540 } });
  await page.getByLabel('Silêncio até as').fill('08:00');
  await page.getByRole('switch', { name: 'Curtidas' }).click();
  await page.getByRole('button', { name: 'Salvar', exact: true }).click();
  await expect(page.locator('#cfg-silencio-status'), 'what the phone changed stays').toContainText('das 23:00 as 08:00');
});

/** The time of day in Brazil, some hours from now. */
const inHours = (hours: number) =>
  new Date(Date.now() + hours * 3_600_000).toLocaleTimeString('pt-BR', { timeZone: 'America/Sao_Paulo', timeStyle: 'short' });

/**
 * A refused subscription fails here, not later as a push that never came.
 */
const subscribe = async (context: BrowserContext, { subscription }: Awaited<ReturnType<typeof startPushService>>) =>
  expect((await context.request.post('/api/push/subscribe', { data: { subscription } })).ok()).toBe(true);

test('no push is sent in the quiet hours, nor for what is switched off', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const device = await startPushService();
  await subscribe(ana.context, device);
  const post = await publish(ana, { body: 'Oi', city: 'todas' });

  const alerts: string[] = [];
  ana.page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    // Once there is a dialog listener, Playwright no longer closes dialogs itself; left
    // unanswered, one would block the page.
    return dialog.accept();
  });
  await ana.page.goto('/configuracoes');
  const status = ana.page.locator('#cfg-silencio-status');
  // Fills both ends and saves without waiting for the answer. An empty string clears the field.
  const keep = async (from: string, to: string) => {
    await ana.page.getByLabel('Silêncio das').fill(from);
    await ana.page.getByLabel('Silêncio até as').fill(to);
    await ana.page.getByRole('button', { name: 'Salvar', exact: true }).click();
  };
  await expect(ana.page.getByRole('region', { name: 'Avisos' }).getByRole('switch')).toHaveCount(13);
  await keep('08:00', '08:00');
  await keep('08:00', '');
  expect(alerts).toEqual(['Inicio e fim nao podem ser iguais.', 'Preencha inicio e fim do silencio.']);

  // A window around now: at 15:30 it runs from 14:30 to 16:30.
  await keep(inHours(-1), inHours(1));
  await expect(status).toHaveText(/^Silencio das .* Avisos pausados nessa janela\.$/);
  // Its push must be held back, which shows only in the exact list at the end.
  await comment(beto, post, 'no silêncio');
  await ana.page.reload();
  await expect(status).toHaveText(/^Silencio das/);
  // Call this before the action that causes the request and await it afterwards, or a fast reply
  // could be missed.
  const kept = (method: string) =>
    ana.page.waitForResponse((reply) => reply.url().endsWith('/api/avisos') && reply.request().method() === method);
  let done = kept('POST');
  // At 15:30 this is 16:30 to 14:30, which leaves the present moment outside the quiet hours.
  await keep(inHours(1), inHours(-1)); // all but now, across midnight at most hours
  await done;
  done = kept('POST');
  await ana.page.getByRole('switch', { name: 'Seguidores' }).click();
  await done;
  // The follow goes out ahead of the comment. A single body in the list then covers both cases:
  // nothing for the switched-off kind and nothing from the quiet hours.
  await beto.context.request.post(`/api/users/${ana.user.sub}/follow`);
  await comment(beto, post, 'agora sim');
  await expect.poll(() => device.received.map(({ body }) => body)).toEqual(['comentou no seu post: “agora sim”']);
  device.stop();
});

test('a new message is announced wherever one is, once, and leads to its conversation', async ({ someone, account }) => {
  const [ana, beto] = [await someone('Ana'), await account('Beto')];
  const { convId } = await (await beto.context.request.post('/api/conversations', { data: { sub: ana.user.sub } })).json();
  const write = (body: string) => beto.context.request.post(`/api/conversations/${convId}/messages`, { data: { body } });
  await write('Antes de abrir');
  // The clock must be installed before the page loads, so that the page's timers are already under
  // its control.
  await ana.page.clock.install();
  await ana.page.goto('/');
  const badge = ana.page.locator('#dm-badge');
  const banner = ana.page.locator('#pr-live-banner');
  await expect(badge).toHaveText('1');
  await write('Chegou?');
  await ana.page.clock.fastForward(5000); // by then the page has asked again
  await expect(banner).toContainText('Chegou?');
  await expect(badge).toHaveText('2');
  await banner.getByRole('button', { name: 'Fechar aviso' }).click();
  await expect(banner).toBeHidden();

  // A push of the same message is not announced again; the next one is.
  const push = (body: string, unreadTotal: number) =>
    ana.page.evaluate((data) => navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data })), {
      ...{ tipo: 'dm-chegou' as const, convId, senderSub: '', senderName: 'Beto', icon: '', url: `/devu-vave/${convId}` },
      ...{ body, unreadTotal },
    });
  // Same text as the message the page found by asking, now arriving by the second way.
  await push('Chegou?', 2);
  await expect(banner).toBeHidden();
  // This message exists only in the event and was never stored, so the opened conversation is
  // checked for "Chegou?" instead.
  await push('E agora?', 3);
  await banner.getByRole('link', { name: 'E agora?' }).click();
  await expect(ana.page).toHaveURL(`/devu-vave/${convId}`);
  await expect(ana.page.locator('#dm-messages')).toContainText('Chegou?');
  // The count of 3 that came with the push is cleared by opening the conversation.
  await expect(badge).toBeHidden();
});
