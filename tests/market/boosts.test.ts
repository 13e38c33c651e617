import type { Boost } from '../../client/feed/records';
import { type Account, expect, test } from '../support/fixtures';

test.use({ settings: { TEST_PAYMENT_S: '1' } });

const boost = ({ context }: Account, refId: string) =>
  context.request.post('/api/boost/criar-pix', { data: { kind: 'professional', refId, title: 'Ana Doces', cpfCnpj: '12345678909' } });
const running = async ({ context }: Account): Promise<Boost[]> => (await (await context.request.get('/api/boosts/active')).json()).boosts;

test('what somebody pays to show is shown until enough have seen it', async ({ account, changeTown }) => {
  const [ana, beto] = [await account('Ana'), await account('Beto')];
  expect((await boost(beto, ana.user.sub)).status(), "somebody else's profile").toBe(403);
  expect((await boost(ana, ana.user.sub)).status()).toBe(200);
  await expect.poll(() => running(beto)).toMatchObject([{ kind: 'professional', ref_id: ana.user.sub, title: 'Ana Doces', views: 0 }]);
  expect((await boost(ana, ana.user.sub)).status(), 'while it runs').toBe(409);

  await changeTown('UPDATE boosts SET views = target_views - 1');
  const [shown] = await running(beto);
  await beto.context.request.post(`/api/boosts/${shown?.id}/view`);
  expect(await running(beto)).toEqual([]);
});

test('a paused listing keeps the boost that was paid for it', async ({ account, changeTown }) => {
  const [ana, beto] = [await account('Ana'), await account('Beto')];
  const send = async (path: string, data: object) => (await ana.context.request.post(path, { data })).json();
  const { id } = await send('/api/market', { title: 'Bicicleta', body: 'Aro 28', category: 'Outros', condition: 'Usado', price: 100 });
  const charge = { kind: 'market', refId: String(id), title: 'Bicicleta', cpfCnpj: '12345678909' };
  const { paymentId } = await send('/api/boost/criar-pix', charge);
  await send(`/api/market/${id}/estado`, { ativo: false });
  await expect.poll(() => send('/api/selo/simular-pagamento', { paymentId })).toMatchObject({ status: 'pago' });
  expect(await running(beto)).toEqual([]);
  await changeTown(''); // every job runs at the start
  await send(`/api/market/${id}/estado`, { ativo: true });
  expect(await running(beto)).toMatchObject([{ kind: 'market', ref_id: String(id) }]);

  // Both codes for another one are paid, but it is sold by then: neither payment counts as spent.
  await changeTown('DELETE FROM boosts');
  const late = [await send('/api/boost/criar-pix', charge), await send('/api/boost/criar-pix', charge)];
  await send(`/api/market/${id}/vendido`, {});
  for (const { paymentId } of late) expect(await send('/api/selo/simular-pagamento', { paymentId })).toMatchObject({ status: 'anulado' });
  expect(await running(beto)).toEqual([]);
});
