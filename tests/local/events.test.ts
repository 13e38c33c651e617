import type { Evento } from '../../client/local/records';
import { DAY_MS, HOUR_MS } from '../../common/time';
import { expect, test } from '../support/fixtures';

test('an event is published once, with all that its form asks for', async ({ someone }) => {
  const ana = await someone('Ana', { timezoneId: 'America/Recife' });
  const { page } = ana;
  await ana.context.grantPermissions(['geolocation']);
  await ana.context.setGeolocation({ latitude: -8.05, longitude: -34.88 });
  await page.goto('/eventos');
  await page.getByRole('button', { name: 'Divulgar evento' }).click();
  const form = page.getByRole('dialog', { name: 'Novo evento' });
  const publish = form.getByRole('button', { name: 'Publicar evento' });
  await publish.click();
  await expect(page.getByText('Informe o nome do evento.')).toBeVisible();
  await form.getByLabel('Nome do evento').fill('Sarau da praça');
  await form.getByLabel('Tipo de evento').selectOption('Cultura');
  await form.getByLabel('Cidade do evento').selectOption('Recife');
  await form.getByLabel('Data e hora').fill('2020-01-01T19:00');
  await publish.click();
  await expect(page.getByText('Essa data já passou.')).toBeVisible();
  await form.getByLabel('Data e hora').fill('2099-05-20T19:00');
  await form.getByRole('button', { name: 'Usar minha localização' }).click();
  await expect(form.getByText('Localização capturada (-8.050, -34.880)')).toBeVisible();
  await form.getByRole('switch', { name: /Habilitar ingressos/ }).check();
  await form.getByLabel('Preço').fill('R$ 20');
  await form.getByLabel('Quantidade').fill('1.000');
  await form.getByLabel('Cor do ingresso').fill('#8d447f');
  await form.getByLabel('Patrocínio').fill('Padaria');
  await form.getByLabel('Entrada a partir de').fill('2099-05-20T18:00');
  await form.getByLabel('Entrada até').fill('2099-05-20T21:00');
  await form.getByRole('switch', { name: /QR rotativo/ }).check();
  await form.getByRole('switch', { name: /Guardar foto/ }).check();
  await publish.dblclick();
  await expect(page.getByText('Evento publicado com sucesso!')).toBeVisible();

  const card = page.getByRole('article').filter({ hasText: 'Sarau da praça' });
  await expect(card).toHaveCount(1);
  await expect(card.getByRole('button', { name: 'Ingressos' })).toBeVisible();
  await expect(card.getByRole('button', { name: /Falar no/ })).toHaveCount(0);
  const ride = new URL((await card.getByRole('link', { name: 'Ir de Trazi' }).getAttribute('href')) ?? '', page.url());
  expect(Object.fromEntries(ride.searchParams)).toEqual({
    destinoLat: '-8.050000',
    destinoLng: '-34.880000',
    cidade: 'Recife',
    rotulo: 'Sarau da praça',
  });
  await page.getByRole('button', { name: 'Divulgar evento' }).click();
  await expect(form.getByLabel('Nome do evento'), 'what was sent is gone').toHaveValue('');
  await form.getByLabel('Nome do evento').fill('Sarau em outro lugar');
  await form.getByLabel('Data e hora').pressSequentially('05202099');
  await publish.click();
  await expect(page.getByText('Escolha um horário válido'), 'a day without its time').toBeVisible();
  await form.getByLabel('Data e hora').fill('2099-05-21T19:00');
  await page.evaluate(() => {
    navigator.geolocation.getCurrentPosition = (found) =>
      addEventListener('located', () => found({ coords: { latitude: -8, longitude: -34 } } as GeolocationPosition));
  });
  await form.getByRole('button', { name: 'Usar minha localização' }).click();
  await publish.click();
  await expect(page.getByRole('article').filter({ hasText: 'Sarau em outro lugar' })).toBeVisible();
  await expect(page.getByRole('link', { name: 'Ir de Trazi' }), 'only the first has a position').toHaveCount(1);
  await page.getByRole('button', { name: 'Divulgar evento' }).click();
  await page.evaluate(() => dispatchEvent(new Event('located')));
  await expect(form.getByRole('button', { name: 'Usar minha localização' })).toBeEnabled();
  await expect(form.getByText('Localização capturada'), 'which belongs to no other event').toBeHidden();

  const call = async (path: string, data?: object) => (await (data ? page.request.post(path, { data }) : page.request.get(path))).json();
  const { events } = await call('/api/events');
  expect(await call(`/api/events/${events[0].id}/door`)).toMatchObject({ rotating: true, photo: true });
  const { codes } = await call(`/api/events/${events[0].id}/tickets`, { count: 1, seats: 1 });
  const typed = await page.request.post('/api/events', { data: { title: 'Baile', ticketQty: '1.000' } });
  expect(typed.status(), 'which other pages may send as it was typed').toBe(400);
  const at = (hour: number) => Date.UTC(2099, 4, 20, hour + 3);
  expect(await call(`/api/tickets/${codes[0]}`)).toMatchObject({
    ticket: { price: 'R$ 20' },
    evento: { starts_at: at(19), valid_from: at(18), valid_until: at(21) },
    visual: { color: '#8d447f', sponsor: 'Padaria' },
  });
  const more = (count: number) => page.request.post(`/api/events/${events[0].id}/tickets`, { data: { count, seats: 50 } });
  expect([(await more(20)).status(), (await more(19)).status()], 'of 1.000 places one is taken').toEqual([409, 200]);
  await page.goto('/');
  const post = page.getByRole('article').filter({ hasText: 'Sarau da praça' });
  await expect(post.getByRole('link', { name: 'Ir com o Trazi' })).toHaveAttribute('href', ride.pathname + ride.search);
  await call(`/api/events/${events[0].id}/cancel`, {});
  await page.reload();
  await expect(post).toContainText('Cancelado');
  await expect(post.getByRole('link', { name: 'Ir com o Trazi' })).toBeHidden();
});

test('an event goes on while its door is open, and hours in which nobody could enter are refused', async ({ account }) => {
  const { context } = await account('Ana');
  const at = (hours: number) => Date.now() + hours * HOUR_MS;
  const publish = async (startsAt: number, [ticketFrom, ticketUntil]: [number, number]) =>
    (await context.request.post('/api/events', { data: { title: 'Réveillon', startsAt, ticketFrom, ticketUntil } })).status();
  const party = at(48);
  for (const [hours, refused] of [
    [[0, party - 18 * HOUR_MS], 'the night before'],
    [[party + 365 * DAY_MS, 0], 'a year later'],
    [[0, at(-1)], 'over already'],
  ] as const)
    expect(await publish(party, [...hours]), refused).toBe(400);
  expect(await publish(party, [party - HOUR_MS, party - HOUR_MS / 2]), 'closed when the play begins').toBe(200);
  expect(await publish(at(-6), [at(-6), at(1)])).toBe(200);
  expect(await publish(party, [party + DAY_MS, party + 2 * DAY_MS]), 'tickets for the second day').toBe(200);
  expect(await publish(at(-30 * 24), [0, at(24)]), 'a month ago, which is a slip').toBe(400);
  const list = async (scope: string) => (await (await context.request.get(`/api/events?scope=${scope}`)).json()).events.length;
  expect([await list('proximos'), await list('passados')]).toEqual([3, 0]);
});

test('events are listed by city and by time, and a link finds each of them', async ({ someone, guest, changeTown }) => {
  const ana = await someone('Ana');
  const day = (days: number) => Date.now() + days * DAY_MS;
  const events = [
    { title: 'Show distante', city: 'recife-pe', startsAt: day(9), place: 'Parque' },
    { title: 'Sem data', city: 'Recife', startsAt: 0 },
    { title: 'Amanhã', city: 'Recife - PE', startsAt: day(1) },
    { title: 'Longe daqui', city: 'salvador-ba', startsAt: day(2), place: 'Largo' },
    { title: 'Já foi', city: 'recife-pe', startsAt: day(3) },
    { title: 'Cancelado', city: 'recife-pe', startsAt: day(3) },
  ];
  for (const data of events) expect((await ana.context.request.post('/api/events', { data })).ok(), data.title).toBe(true);
  await changeTown(
    `UPDATE events SET starts_at = ${day(-2)} WHERE title = 'Já foi'; UPDATE events SET cancelled = 1 WHERE title = 'Cancelado'`,
  );

  const { page } = await guest();
  const list = async (query: string) =>
    (await (await page.request.get(`/api/events?${query}`)).json()) as { events: Evento[]; nextCursor: string | null };
  const titles = async (query: string) => (await list(query)).events.map(({ title }) => title);
  for (const city of ['recife-pe', 'Recife', 'recife - PE', 'Recife PE'])
    expect.soft(await titles(`city=${encodeURIComponent(city)}`), city).toEqual(['Amanhã', 'Show distante', 'Sem data']);
  expect(await titles('scope=passados')).toEqual(['Já foi']);
  const paged: string[] = [];
  for (let cursor: string | null = ''; cursor !== null; ) {
    const { events: found, nextCursor } = await list(`limit=1&cursor=${cursor}`);
    paged.push(...found.map(({ title }) => title));
    cursor = nextCursor;
  }
  expect(paged).toEqual(['Amanhã', 'Longe daqui', 'Show distante', 'Sem data']);
  const secrets = Object.keys((await list('')).events[0] ?? {}).filter((name) => /key|token/.test(name));
  expect(secrets, 'what opens the door stays with the organiser').toEqual([]);

  await page.goto('/eventos');
  await page.getByRole('tab', { name: 'Já aconteceram' }).click();
  await expect(page.getByRole('article')).toHaveText([/Já foi/]);
  const [past] = (await list('scope=passados')).events;
  await page.goto(`/eventos#ev-${past?.id}`);
  const linked = page.locator(`#ev-${past?.id}`);
  await expect(linked).toBeInViewport();
  await page.goto(`/eventos?id=${past?.id}`); // now the list is that of the coming ones
  await expect(linked).toBeInViewport();
  await page.getByRole('navigation').getByRole('link', { name: 'Profissionais' }).first().click();
  await expect(linked).toBeHidden();
  const listed = page.waitForResponse(/api\/events\?city/);
  await page.goBack();
  await listed;
  await expect(page.locator('#eventos-pagina')).not.toHaveAttribute('aria-busy', 'true');
  await linked.getByRole('button', { name: /Falar no Devu Vave/ }).click();
  await expect(page.getByRole('dialog'), 'who comes back can still tap it').toBeVisible();
  await page.goto('/eventos?id=999');
  await expect(page.getByText('Este evento não está aqui agora.')).toBeVisible();
  await page
    .getByRole('article')
    .filter({ hasText: 'Amanhã' })
    .getByRole('button', { name: /Falar no Devu Vave/ })
    .click();
  await expect(page.getByRole('dialog')).toBeVisible();

  await ana.page.goto('/eventos');
  await expect(ana.page.getByRole('article').filter({ hasText: 'Cancelado' }), 'the organiser still reaches its tickets').toHaveCount(1);

  const neighbour = await someone('Beto', { city: 'olinda-pe' });
  await neighbour.page.goto('/eventos');
  await expect(neighbour.page.getByText('Nenhum evento cadastrado no momento.')).toBeVisible();
  await expect(neighbour.page.getByRole('heading', { name: 'No Brasil inteiro' })).toBeVisible();
  const cards = neighbour.page.getByRole('article');
  await expect(cards).toHaveText([/Amanhã/, /Longe daqui/, /Show distante/, /Sem data/]);
  const ride = neighbour.page.getByRole('link', { name: 'Ir de Trazi' });
  await expect(cards.filter({ has: ride }), 'nobody takes a car to another state').toHaveText([/Show distante/]);
});

test('a page that stays open drops what has ended, and says "hoje" of another day’s events though it wakes before its network', async ({
  someone,
  changeTown,
}) => {
  const { page, context } = await someone('Ana', { timezoneId: 'America/Recife' });
  const later = async (ms: number) => {
    await changeTown(`UPDATE events SET starts_at = starts_at - ${ms}`);
    await page.clock.fastForward(ms);
  };
  await page.clock.install();
  for (const [title, startsAt] of Object.entries({ Baile: Date.now(), Feira: Date.now() + 2 * DAY_MS }))
    await page.request.post('/api/events', { data: { title, city: 'recife-pe', startsAt } });
  await page.goto('/eventos');
  const card = (title: string) => page.getByRole('article').filter({ hasText: title });
  await expect(card('Baile')).toContainText('Acontecendo agora');
  await later(5 * HOUR_MS);
  await expect(card('Baile')).toHaveCount(0);

  await expect(card('Feira')).not.toContainText('hoje');
  await context.setOffline(true);
  const unanswered = page.waitForEvent('requestfailed');
  await later(2 * DAY_MS - 5 * HOUR_MS);
  await unanswered;
  await context.setOffline(false);
  await expect(card('Feira')).toContainText('hoje');
});
