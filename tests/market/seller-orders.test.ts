import { DAY_MS } from '../../common/time';
import { signUp } from '../server/requests';
import { expect, test } from '../support/fixtures';

test('twenty buyers of the last piece make one order; cancelled, it is for sale again', async ({ town, changeTown }) => {
  const seller = await signUp(town);
  const buyers = await Promise.all(Array.from({ length: 20 }, () => signUp(town)));
  const [now, end] = [Date.now(), Date.now() + DAY_MS];
  await changeTown(`
    INSERT INTO listings (id, seller_sub, title, body, city, category, condition, price_cents, promo_cents, stock, created_at, ends_at)
    VALUES (1, (SELECT id FROM accounts ORDER BY created_at LIMIT 1), 'Bicicleta', '', 'todas', 'Outros', 'Usado', 45000, 40000, 1, ${now}, ${end})`);

  const buy = async ({ send }: (typeof buyers)[0], key?: string, body = '') => {
    const reply = await send('/api/market/1/comprar', body, key);
    return { status: reply.status, ...(await reply.json()) };
  };
  const [first] = buyers as [(typeof buyers)[0]];
  expect((await buy(first, undefined, '{"price_cents":45000}')).error, 'at a price of yesterday').toMatch(
    /^O preço mudou para R\$\s400,00/,
  );
  const seen = { title: 'Bicicleta nova', body: '', condition: 'Usado', image_r2_key: null };
  expect((await buy(first, undefined, JSON.stringify(seen))).error, 'what was another thing').toMatch(/^Este anúncio mudou/);
  await changeTown(`INSERT INTO message_preferences (account_sub, contact_filter) SELECT seller_sub, 'seguindo' FROM listings`);
  const replies = await Promise.all(buyers.map((buyer) => buy(buyer)));
  const refused = replies.filter(({ status }) => status !== 200);
  expect(refused).toEqual(Array(19).fill({ status: 409, error: 'Este produto esgotou.' }));

  const winner = buyers[replies.findIndex(({ status }) => status === 200)] as (typeof buyers)[0];
  const loser = buyers[replies.findIndex(({ status }) => status !== 200)] as (typeof buyers)[0];
  expect((await buy(winner)).error).toMatch(/^Você já pediu/);
  const { item } = await (await fetch(`${town.url}/api/market/1`)).json();
  const write = async ({ send }: typeof winner) => (await send('/api/conversations', JSON.stringify({ sub: item.seller_sub }))).json();
  expect(await write(loser)).toHaveProperty('error');
  expect(await write(winner), 'to agree on the delivery, whoever else may write').toHaveProperty('convId');
  const act = async (who: typeof seller, action: string, body = '') => (await who.send(`/api/market/pedidos/${action}`, body)).status;
  const { id } = replies.find(({ status }) => status === 200) as { id: number };
  expect(await act(loser, `${id}/cancelar`), 'of a stranger').toBe(404);
  expect(await act(seller, `${id}/confirmar`), 'by the wrong side').toBe(403);
  expect(await act(winner, `${id}/cancelar`)).toBe(200);
  expect(await act(winner, `${id}/cancelar`), 'gives no second piece back').toBe(409);

  // Five taps on a slow line carry one key.
  const taps = await Promise.all(Array.from({ length: 5 }, () => buy(loser, 'one-purchase')));
  expect(new Set(taps.map((reply) => reply.id)).size).toBe(1);
  expect((await buy(winner)).error).toBe('Este produto esgotou.');

  const [{ id: second }] = taps as [{ id: number }];
  expect(await act(loser, `${second}/avaliar`, '{"rating":5}'), 'before it has arrived').toBe(409);
  expect(await act(seller, `${second}/entregar`)).toBe(200);
  expect(await act(loser, `${second}/confirmar`)).toBe(200);
  expect(await act(loser, `${second}/avaliar`, '{"rating":6}')).toBe(400);
  expect(await act(loser, `${second}/avaliar`, '{"rating":5}')).toBe(200);
  expect(await act(loser, `${second}/cancelar`)).toBe(409);
});

test('a seller with forty open orders has all of them on the screen, before the newest that are over', async ({ someone, changeTown }) => {
  const ana = await someone('Ana');
  await changeTown(`
    WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < 80)
    INSERT INTO orders (market_id, title, seller_sub, price_cents, took_stock, status, created_at, updated_at)
    SELECT i, 'Camisa ' || i, '${ana.user.sub}', 4000, 0, iif(i <= 40, 'pendente', 'entregue'), i, i FROM n`);
  await ana.page.goto('/minha-loja?aba=pedidos');
  const rows = ana.page.getByRole('tabpanel').getByRole('listitem');
  await expect(rows).toHaveCount(60);
  await expect(ana.page.getByRole('button', { name: 'Marcar entregue' })).toHaveCount(40);
  await expect(rows.first()).toContainText('Camisa 40');
  await expect(rows.nth(40)).toContainText('Camisa 80');
});
