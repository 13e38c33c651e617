import type { APIRequestContext } from '@playwright/test';
import type { FlashDebate, FlashDebateSala, SinalDebate } from '../../client/flash/records';
import { type Account, expect, test } from '../support/fixtures';

test.use({ settings: { DEBATE_PATIENCE_S: '2' } });

async function createDebate({ context }: Account) {
  const reply = await context.request.post('/api/flash-debates', { data: { title: 'Praia ou serra?', side_a: 'Praia' } });
  expect(reply.ok(), await reply.text()).toBe(true);
  return `/api/flash-debates/${(await reply.json()).debate.code}`;
}

/** Somebody's way to speak to one debate: each call gives the status, or the reply of a success. */
function inDebate(request: APIRequestContext, room: string) {
  const send = async (step: string, data: object = {}) => {
    const reply = await request.post(`${room}/${step}`, { data });
    return reply.ok() ? 'ok' : reply.status();
  };
  return {
    send,
    room: async (): Promise<FlashDebateSala> => (await request.get(room)).json(),
    signals: async (since = 0): Promise<SinalDebate[] | number> => {
      const reply = await request.get(`${room}/signals?since=${since}`);
      return reply.ok() ? (await reply.json()).signals : reply.status();
    },
  };
}

test('signals pass only between the two debaters, and a new stay begins without the old ones', async ({ account }) => {
  const [ana, beto, caio] = await Promise.all([account('Ana'), account('Beto'), account('Caio')]);
  const path = await createDebate(ana);
  const [a, b, c] = [ana, beto, caio].map(({ context }) => inDebate(context.request, path));
  if (!a || !b || !c) throw new Error('Three people take part');
  await a.send('join', { side: 'A' });
  await b.send('join', { side: 'B' });
  for (let page = 0; page < 2; page++) await c.send('join', { side: 'A', role: 'spectator' });
  expect(await a.room(), 'who only watches is counted once').toMatchObject({ participants: [{ side: 'A' }, { side: 'B' }], spectators: 1 });

  // A spectator neither takes a side that is held, nor the link of those who hold it.
  expect(await c.send('join', { side: 'B' })).toBe(409);
  expect(await c.send('signal', { type: 'offer', payload: { sdp: 'eavesdropper' } })).toBe(403);
  expect(await c.signals()).toBe(403);

  await a.send('signal', { type: 'offer', payload: { sdp: 'one' } });
  await a.send('signal', { type: 'ice', payload: { candidate: 'two' }, to: beto.user.sub });
  await a.send('signal', { type: 'ice', payload: {}, to: caio.user.sub });
  const received = (await b.signals()) as SinalDebate[];
  expect(received).toMatchObject([
    { type: 'offer', payload: '{"sdp":"one"}', from: ana.user.sub, to: null },
    { type: 'ice', payload: '{"candidate":"two"}', from: ana.user.sub, to: beto.user.sub },
  ]);
  expect(received[1]?.id).toBeGreaterThan(received[0]?.id ?? 0);
  expect(await b.signals(received[1]?.id)).toEqual([]);

  await b.send('join', { side: 'B' });
  expect(await b.signals(), 'after joining again').toEqual([]);
});

test('a side is free again once its debater has been silent, and not before', async ({ account }) => {
  const [ana, beto] = await Promise.all([account('Ana'), account('Beto')]);
  const path = await createDebate(ana);
  const [a, b] = [inDebate(ana.context.request, path), inDebate(beto.context.request, path)];
  await a.send('join', { side: 'A' });
  for (let i = 0; i < 3; i++) await a.signals(); // each waits for a while: longer together than the patience
  expect(await b.send('join', { side: 'A' })).toBe(409);
  expect((await b.room()).participants).toMatchObject([{ side: 'A', role: 'debater', user_name: 'Ana' }]);

  await expect.poll(() => b.send('join', { side: 'A' })).toBe('ok');
  expect(await a.signals(), 'whoever lost the side').toBe(403);
});

test('people who have blocked each other lose the link, and one who watches reads no name of the other', async ({ account }) => {
  const [ana, beto, caio] = await Promise.all([account('Ana'), account('Beto'), account('Caio')]);
  const path = await createDebate(caio);
  const [a, b, c] = [ana, beto, caio].map(({ context }) => inDebate(context.request, path));
  if (!a || !b || !c) throw new Error('Three people take part');
  await a.send('join', { side: 'A' });
  await b.send('join', { side: 'B' });
  await b.send('queue', { action: 'join' });
  await a.send('turn', { action: 'start', type: 'speech', duration: 60 });
  await ana.context.request.post(`/api/users/${beto.user.sub}/block`);
  expect((await c.room()).debate).toMatchObject({ current_speaker: 'Ana', queue: ['Beto'] });
  expect((await b.room()).debate.current_speaker).toBe('Praia');
  expect((await a.room()).debate.queue).toEqual([]);
  expect(await Promise.all([a.signals(), b.signals()])).toEqual([403, 403]);
  expect(await a.send('signal', { type: 'ready', payload: {} })).toBe(403);

  // Once both have been silent for a while, one of them can go on, and whoever has gone waits for no turn.
  await expect.poll(() => a.send('join', { side: 'A' })).toBe('ok');
  expect(await b.send('join', { side: 'B' })).toBe(409);
  expect((await c.room()).debate.queue).toEqual([]);
  await b.send('queue', { action: 'join' });
  expect((await c.room()).debate.queue, 'who watches after leaving a side').toEqual(['Beto']);
});

test('a debate counts one vote each, gives the floor to one debater at a time, and ends by its creator alone', async ({
  account,
  guest,
}) => {
  const [ana, beto, caio] = await Promise.all([account('Ana'), account('Beto'), account('Caio')]);
  const path = await createDebate(ana);
  const [a, b, c] = [ana, beto, caio].map(({ context }) => inDebate(context.request, path));
  if (!a || !b || !c) throw new Error('Three people take part');
  await a.send('join', { side: 'A' });
  await b.send('join', { side: 'B' });

  await Promise.all([a.send('vote', { side: 'A' }), b.send('vote', { side: 'A' }), c.send('vote', { side: 'A' })]);
  await c.send('vote', { side: 'B' });
  expect((await c.room()).my_vote).toBe('B');

  for (const one of [c, b, c]) expect(await one.send('queue', { action: 'join' })).toBe('ok');
  const turn = { action: 'start', type: 'reply', duration: 30 };
  expect(await c.send('turn', turn), 'a spectator').toBe(403);
  expect(await b.send('turn', turn)).toBe('ok');
  expect(await a.send('turn', turn), 'while somebody speaks').toBe(409);
  const during = (await a.room()).debate;
  expect(during).toMatchObject({ votes: { a: 2, b: 1 }, participants: 3, current_speaker: 'Beto', speaker_side: 'B', queue: ['Caio'] });
  expect(during).toMatchObject({ side_a: 'Praia', side_b: 'Lado B', turn_type: 'reply', turn_duration: 30 });
  expect(await a.send('turn', { action: 'end' }), "somebody else's turn").toBe(403);
  expect(await b.send('turn', { action: 'end' })).toBe('ok');
  expect(await a.send('turn', turn)).toBe('ok');

  expect(await b.send('end')).toBe(403);
  const { context } = await guest();
  const live = async () => (await (await context.request.get('/api/flash-debates?status=live&limit=5')).json()).debates as FlashDebate[];
  await createDebate(caio);
  await c.room(); // Caio still watches Ana's
  expect(await live(), 'the newer one, where nobody is, comes last').toMatchObject([{ votes: { a: 2, b: 1 } }, { votes: { a: 0, b: 0 } }]);
  expect(await a.send('end')).toBe('ok');
  expect(await live()).toMatchObject([{ votes: { a: 0, b: 0 } }]);
  expect(await c.send('vote', { side: 'A' }), 'after the end').toBe(409);
});

test.describe('once everybody has left', () => {
  test.use({ settings: { DEBATE_IDLE_S: '6' } });

  test('a debate ends, and never while somebody debates, writes or waits in it', async ({ account }) => {
    const people = await Promise.all(['Ana', 'Beto', 'Caio', 'Duda'].map((name) => account(name)));
    const [ana, beto, caio, duda] = people as [Account, Account, Account, Account];
    const [left, debated, discussed, awaited] = await Promise.all([ana, ana, beto, duda].map(createDebate));
    const inRoom = ({ context }: Account, path = '') => inDebate(context.request, path);
    const statusOf = async (path?: string) => (await inRoom(caio, path).room()).debate.status;
    await inRoom(beto, debated).send('join', { side: 'A' });
    /** What their pages do all the time. */
    const goOn = () =>
      Promise.all([
        inRoom(beto, debated).signals(),
        inRoom(caio, discussed).send('chat', { text: 'Ainda aqui' }),
        inRoom(duda, awaited).room(),
      ]);
    await expect
      .poll(
        async () => {
          await goOn();
          return statusOf(left);
        },
        { timeout: 20_000 },
      )
      .toBe('ended');
    await goOn();
    expect(await Promise.all([debated, discussed, awaited].map(statusOf))).toEqual(['live', 'live', 'live']);
    await expect.poll(() => statusOf(debated)).toBe('ended');
  });
});
