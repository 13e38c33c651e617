import type { BrowserContext } from '@playwright/test';
import type { StoryGroup } from '../../client/publish/records';
import { type Account, expect, test } from '../support/fixtures';
import { addPhoto, joinDating, names, react, readDeck, readInteractions } from './people';

/** Where somebody sees a person, and what is told of them. */
async function whereSeen(viewer: Account, name: string) {
  const read = async (path: string) => (await viewer.context.request.get(path)).text();
  const { matches, flechadasRecebidas, curtidasRecebidas, counts } = await readInteractions(viewer);
  return {
    deck: names((await readDeck(viewer)).cards).includes(name),
    lists: names([...matches, ...flechadasRecebidas, ...curtidasRecebidas]).includes(name),
    counted: counts.matches + counts.flechadas + counts.curtidas,
    notices: (await read('/api/notifications')).includes(name),
    strip: (await read('/api/stories?city=todas')).includes(name),
  };
}

test('who leaves, blocks or turns out to be a child is gone for the others at once, photos included', async ({ account }) => {
  const ana = await account('Ana');
  await joinDating(ana);
  const personal = {
    nome: 'Davi Criança',
    email: `${crypto.randomUUID()}@exemplo.com.br`,
    nascimento: `${new Date().getFullYear() - 15}-01-01`,
  };
  const ways: [name: string, leave: (leaver: Account) => Promise<unknown>][] = [
    ['Beto Desligado', ({ context }) => context.request.post('/api/vovovo/profile', { data: { enabled: false } })],
    ['Célia Que Bloqueia', ({ context }) => context.request.post(`/api/users/${ana.user.sub}/block`)],
    ['Davi Criança', ({ context }) => context.request.post('/api/me/profile', { data: personal })],
    ['Elisa Bloqueada', ({ user }) => ana.context.request.post(`/api/users/${user.sub}/block`)],
  ];
  for (const [name, leave] of ways) {
    const leaver = await account(name);
    await joinDating(leaver);
    await addPhoto(leaver, 'teal');
    await react(leaver, ana, 'flechada');
    expect(await whereSeen(ana, name), `${name}, before`).toEqual({ deck: true, lists: true, counted: 1, notices: true, strip: true });
    const photo = (await readDeck(ana)).cards.find((card) => card.name === name)?.photo ?? '';
    expect((await ana.context.request.get(photo)).status()).toBe(200);

    await leave(leaver);
    expect(await whereSeen(ana, name), name).toEqual({ deck: false, lists: false, counted: 0, notices: false, strip: false });
    expect((await ana.context.request.get(photo)).status(), `the photo of ${name}`).toBe(404);
    expect((await react(ana, leaver, 'flechada')).error, `an arrow for ${name}`).toBeTruthy();
  }
});

test('a third person learns neither who likes whom nor where anybody is', async ({ account }) => {
  const [ana, beto, caio] = [await account('Ana'), await account('Beto'), await account('Caio')];
  for (const person of [ana, beto, caio]) await joinDating(person);
  await react(ana, beto, 'curtida');
  await react(ana, beto, 'flechada');
  await react(beto, ana, 'flechada');

  const { cards, counts } = await readDeck(caio);
  const untouched = { matchComigo: false, flechouParaMim: false, curtidaPorMim: false, flechadaPorMim: false, km: null };
  expect(cards).toEqual([
    expect.objectContaining({ name: 'Beto', curtidas: 1, ...untouched }),
    expect.objectContaining({ name: 'Ana', curtidas: 0, ...untouched }),
  ]);
  expect(counts).toEqual({ curtidas: 0, flechadas: 0, matches: 0 });
  expect(JSON.stringify(cards)).not.toMatch(/lat|lng|address|birth|email|_sub/);
  expect(await readInteractions(caio)).toMatchObject({ matches: [], flechadasRecebidas: [], curtidasRecebidas: [] });
});

test('who dates, and with what face, is for members alone', async ({ account, guest }) => {
  const [ana, beto, stranger] = [await account('Ana'), await account('Beto'), await guest()];
  for (const person of [ana, beto]) await joinDating(person);
  await addPhoto(ana, 'teal');
  await addPhoto(beto, 'navy', '/api/stories');
  const strip = async ({ context }: { context: BrowserContext }): Promise<StoryGroup[]> =>
    (await (await context.request.get('/api/stories')).json()).stories;
  const status = async ({ context }: { context: BrowserContext }, address: string) => (await context.request.get(address)).status();

  const shown = await strip(ana);
  expect(shown.map(({ author_name }) => author_name).sort()).toEqual(['Ana', 'Beto']);
  expect(await strip(stranger)).toEqual([]);
  for (const { media } of shown.flatMap(({ items }) => items)) {
    expect(await status(beto, media), media).toBe(200);
    expect(await status(stranger, media), media).toBe(404);
    expect(await status(stranger, `${media}?w=480`), media).toBe(404);
  }
});

test('a child finds nobody and reaches nobody', async ({ account }) => {
  const [ana, davi] = [await account('Ana'), await account('Davi')];
  for (const person of [ana, davi]) await joinDating(person);
  await addPhoto(ana, 'teal');
  for (const person of [ana, davi]) await addPhoto(person, 'navy', '/api/stories');
  await react(ana, davi, 'flechada');
  const photo = (await readDeck(davi)).cards[0]?.photo ?? '';
  const read = (path: string) => davi.context.request.get(path);
  const hears = async () => [await (await read('/api/stories')).text(), await (await read('/api/notifications')).text()];
  const seenByAna = async () => (await ana.context.request.get('/api/stories')).text();
  const { stories } = await (await read('/api/stories')).json();
  const story = stories.find((group: StoryGroup) => group.author_name === 'Ana').items[0].id;
  for (const told of await hears()) expect(told).toContain('Ana');
  expect(await seenByAna()).toContain('Davi');
  expect((await read(photo)).status()).toBe(200);

  const email = `${crypto.randomUUID()}@exemplo.com.br`;
  await davi.context.request.post('/api/me/profile', {
    data: { nome: 'Davi', email, nascimento: `${new Date().getFullYear() - 15}-01-01` },
  });
  for (const path of ['deck', 'interactions']) expect((await read(`/api/vovovo/${path}`)).status()).toBe(403);
  for (const told of await hears()) expect(told).not.toContain('Ana');
  expect((await read(photo)).status()).toBe(404);
  expect((await read(`/api/stories/${story}/interactions`)).status()).toBe(404);
  expect(await seenByAna()).not.toContain('Davi');
  await expect(addPhoto(davi, 'navy', '/api/stories')).rejects.toThrow('maiores de 18');
  expect(await react(davi, ana, 'curtida')).toMatchObject({ error: expect.stringContaining('maiores de 18') });
});

test('two arrows at the same moment make one match and one conversation, whomever the two let begin', async ({ account }) => {
  for (let round = 0; round < 5; round++) {
    const [ana, beto] = [await account('Ana'), await account('Beto')];
    for (const person of [ana, beto]) await joinDating(person);
    for (const { context } of [ana, beto]) await context.request.put('/api/dm/prefs', { data: { contact_filter: 'seguindo' } });
    const replies = await Promise.all([react(ana, beto, 'flechada'), react(beto, ana, 'flechada')]);
    expect(replies.filter(({ matched }) => matched)).toHaveLength(1);
    const matches = await Promise.all([ana, beto].map(async (one) => (await readInteractions(one)).matches));
    expect(matches.map((list) => names(list))).toEqual([['Beto'], ['Ana']]);
    const opened = await Promise.all(
      [ana, beto].map(({ context }, i) => context.request.post('/api/conversations', { data: { sub: [beto, ana][i]?.user.sub } })),
    );
    const ids = await Promise.all(opened.map(async (reply) => (await reply.json()).convId));
    expect(new Set([...ids, ...matches.map(([match]) => match?.convId)]).size).toBe(1);
    const { context } = replies[0].matched ? ana : beto; // the conversation's starter, whom nobody has answered
    expect((await context.request.post(`/api/conversations/${ids[0]}/messages`, { data: { body: 'Oi' } })).status()).toBe(200);
  }
});
