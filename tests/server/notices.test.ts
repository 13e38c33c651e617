import { type Account, expect, test } from '../support/fixtures';

test('across a block nobody rings a bell, in either direction, and what they rang before is hidden', async ({ account }) => {
  const [ana, beto, caio, davi] = await Promise.all([account('Ana'), account('Beto'), account('Caio'), account('Davi')]);
  const post = async ({ context }: Account, path: string, data = {}) => (await context.request.post(path, { data })).json();
  const bell = async () => {
    const { notifications } = await (await ana.context.request.get('/api/notifications')).json();
    return notifications.map(({ actor_name, kind }: Record<string, string>) => `${actor_name} ${kind}`);
  };
  const room = await post(ana, '/api/groups', { name: 'Mesa do canto', tipo: 'publica' });
  await post(caio, `/api/users/${ana.user.sub}/follow`);
  await post(ana, `/api/users/${caio.user.sub}/block`);
  await post(davi, `/api/users/${ana.user.sub}/block`);
  for (const guest of [beto, caio, davi]) expect(await post(guest, `/api/groups/${room.id}/join`)).toMatchObject({ ok: true });
  expect(await bell()).toEqual(['Beto group_join']);

  // Nothing was stored, and so nothing pushed, while the blocks stood.
  await ana.context.request.delete(`/api/blocks/${caio.user.sub}`);
  await davi.context.request.delete(`/api/blocks/${ana.user.sub}`);
  expect(await bell()).toEqual(['Beto group_join', 'Caio follow']);
});
