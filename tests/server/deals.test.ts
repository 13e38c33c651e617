import { DAY_MS } from '../../common/time';
import { type Account, expect, type Town, test } from '../support/fixtures';
import { askForRide, atTheWheel, HERE, THERE } from '../trazi/two-sides';

test.use({ demo: true, settings: { SUSPENSION_GRACE_S: '0' } });

const read = async ({ context }: Account, path: string) => (await context.request.get(`/api/${path}`)).json();
const send = async ({ context }: Account, path: string, data: object = {}) => {
  const reply = await context.request.post(`/api/${path}`, { data });
  expect(reply.ok(), `${path}: ${await reply.text()}`).toBe(true);
  return reply.json();
};
const review = ({ user }: Account) => ['reviews', { target: user.sub, rating: 1, comment: 'Não entregou' }] as const;

async function orderFood(ana: Account, store: Account) {
  const { stores } = await read(ana, 'trazi/stores');
  const { id: storeId } = stores.find(({ nome }: { nome: string }) => nome === 'Tempero da Nair');
  const { produtos } = await read(ana, `trazi/stores/${storeId}/menu`);
  const dish = { storeId, items: [{ id: produtos[0].id, qtd: 3 }], endereco: 'Rua da Aurora, 325' };
  const { order } = await send(ana, 'trazi/orders', dish);
  await send(store, `trazi/orders/${order.code}/status`, { status: 'aceito' });
  return `trazi/orders/${order.code}`;
}

/** Gives the code of the only ticket of a new event. */
async function issueTicket(organizer: Account): Promise<string> {
  const event = await send(organizer, 'events', { title: 'Baile', kind: 'festa', startsAt: Date.now() + DAY_MS, place: 'Clube' });
  const { codes } = await send(organizer, `events/${event.id}/tickets`, { count: 1, seats: 1 });
  return codes[0];
}

const PHONE = { title: 'Celular lacrado', price: 900, category: 'Outros', condition: 'Novo', body: 'Na caixa.', contact: '81999990000' };

/** What Ana agrees on with somebody, and how she then rates it. */
const deals: Record<
  string,
  { with?: string; make: (ana: Account, other: Account, resident: Town['resident']) => Promise<readonly [path: string, data: object]> }
> = {
  purchase: {
    async make(ana, other) {
      const { id } = await send(other, 'market', PHONE);
      await send(ana, `market/${id}/comprar`);
      return review(other);
    },
  },
  hire: {
    async make(ana, other) {
      await send(other, 'vezoruvaveru/creators', { nome: other.user.name, cidade: 'Recife', uf: 'PE' });
      const { perfil } = await read(other, 'vezoruvaveru/me');
      await send(ana, 'vezoruvaveru/hires', { creatorId: perfil.id, servico: 'producao', negocio: 'Doceria', brief: 'Um bolo' });
      return review(other);
    },
  },
  proposal: {
    async make(ana, other) {
      const ad = {
        name: 'Rui Tintas',
        category: 'obras',
        title: 'Pintor',
        phoneWhatsapp: '81999990000',
        city: 'Recife',
        bio: 'Pinto tudo.',
      };
      await send(other, 'profissionais', ad);
      const request = await send(ana, 'servicos/solicitar', { category: 'obras', description: 'Pintar a sala', urgency: 'semana' });
      const proposal = await send(other, `servicos/pedidos/${request.id}/propostas`, { message: 'Pinto amanhã', priceCents: 50_000 });
      await send(ana, `servicos/propostas/${proposal.id}/aceitar`);
      return review(other);
    },
  },
  ticket: {
    async make(ana, other) {
      await send(ana, `tickets/${await issueTicket(other)}/claim`);
      return review(other);
    },
  },
  'ticket that she opens from their chat, and never saves': {
    async make(ana, other) {
      const { convId } = await send(other, 'conversations', { sub: ana.user.sub });
      const link = `http://localhost:4000/ingresso/${await issueTicket(other)}`;
      await send(other, `conversations/${convId}/messages`, { body: `Aqui está: ${link}. Até lá!` });
      return review(other);
    },
  },
  ride: {
    with: 'motorista',
    async make(ana, other) {
      const ride = await askForRide(ana.context.request);
      const wheel = atTheWheel(other.context.request, ride);
      for (const step of [wheel.accept, wheel.arrive, wheel.start, wheel.finish]) await step();
      return [`trazi/rides/${ride.code}/rate`, { nota: 1 }];
    },
  },
  'food that a courier brings': {
    with: 'entregador',
    async make(ana, courier, resident) {
      const store = await resident('loja');
      const order = await orderFood(ana, store);
      await send(store, `${order}/buscar-entregador`);
      for (const acao of ['aceitar', 'coletar', 'entregar']) await send(courier, `${order}/courier`, { acao });
      return [`${order}/rate`, { nota: 1 }];
    },
  },
  'food of a store': {
    with: 'loja',
    async make(ana, store) {
      await orderFood(ana, store);
      return review(store);
    },
  },
};

const ends = {
  'the other one blocks her': (ana: Account, other: Account) => send(other, `users/${ana.user.sub}/block`),
  'she blocks the other one': (ana: Account, other: Account) => send(ana, `users/${other.user.sub}/block`),
  'the staff suspend the other one': (_: Account, other: Account, staff: Account) => send(staff, `admin/users/${other.user.sub}/block`),
};

for (const [end, close] of Object.entries(ends))
  test(`${end}: what was written about a deal can be read, and it can be rated and reported; nobody is reached or rung`, async ({
    account,
    resident,
    staff,
  }) => {
    const admin = await staff('admin');
    for (const [kind, { with: handle, make }] of Object.entries(deals))
      await test.step(kind, async () => {
        const [ana, other] = [await account('Ana'), handle ? await resident(handle) : await account('Rui')];
        const stars = await make(ana, other, resident);
        const { convId } = await send(other, 'conversations', { sub: ana.user.sub });
        const messages = `conversations/${convId}/messages`;
        await send(other, messages, { body: 'Minha chave Pix é rui@exemplo.com.br' });
        await close(ana, other, admin);

        const { conversations, unreadTotal } = await read(ana, 'conversations');
        expect(conversations).toMatchObject([{ id: convId, closed: true, unread: 0, peer_picture: null }]);
        expect(unreadTotal).toBe(0);
        const { messages: left, closed } = await read(ana, messages);
        expect(left.at(-1).body).toContain('Minha chave Pix');
        expect(closed.name).toBe(other.user.name);
        expect(JSON.stringify(await read(ana, 'account/export')), 'in her export').toContain('Minha chave Pix');
        expect(await send(ana, 'conversations', { sub: other.user.sub }), 'from a purchase').toEqual({ convId });
        for (const who of [ana, other]) {
          const reply = await who.context.request.post(`/api/${messages}`, { data: { body: 'Oi?' } });
          expect([401, 404], who.user.name).toContain(reply.status());
        }

        await send(ana, ...stars);
        const shop = await read(ana, `market/loja/${other.user.sub}`);
        expect(shop).toMatchObject({ items: [], loja: null, seller: { picture: null } });
        if (!handle) await send(ana, `posts/${shop.closed.reportablePost}/report`, { reason: 'golpe' });
        expect(JSON.stringify(await read(ana, 'notifications'))).not.toContain(other.user.sub);
      });
  });

test('whoever has paid keeps what was written, also when the deal goes on with somebody else', async ({ account, resident, staff }) => {
  const [ana, rui, caio, driver] = [await account('Ana'), await account('Rui'), await account('Caio'), await resident('motorista')];
  const admin = await staff('admin');
  const code = await issueTicket(rui);
  await send(ana, `tickets/${code}/claim`);
  const ride = await askForRide(ana.context.request);
  await atTheWheel(driver.context.request, ride).accept();
  for (const other of [rui, driver]) {
    const { convId } = await send(other, 'conversations', { sub: ana.user.sub });
    await send(other, `conversations/${convId}/messages`, { body: 'Recebi o Pix' });
  }

  await send(rui, `tickets/${code}/transfer`, { holderUsername: caio.user.username });
  await send(rui, `users/${ana.user.sub}/block`);
  await send(admin, `admin/users/${driver.user.sub}/block`);
  await expect.poll(async () => (await read(ana, 'trazi/rides')).rides[0].status).toBe('procurando');
  const { conversations } = await read(ana, 'conversations');
  expect(conversations.map(({ last_body, closed }: { last_body: string; closed: boolean }) => [last_body, closed])).toEqual([
    ['Recebi o Pix', true],
    ['Recebi o Pix', true],
  ]);
});

test('whoever has blocked a buyer reaches her neither by a new name nor by a new text in what she has bought', async ({ account }) => {
  const [ana, rui] = [await account('Ana'), await account('Rui')];
  const { id } = await send(rui, 'market', PHONE);
  await send(ana, `market/${id}/comprar`);
  await send(rui, `users/${ana.user.sub}/block`);
  const rewritten = await rui.context.request.put(`/api/market/${id}`, { data: { ...PHONE, title: 'Ana é caloteira', price: 20 } });
  expect(rewritten.ok()).toBe(true);
  await send(rui, 'profile', { name: 'Ana me deve' });

  const { item } = await read(ana, `market/${id}`);
  expect(item).toMatchObject({ title: PHONE.title, price_cents: 90_000, seller_name: 'Rui', contact: '', closed: true });
  const replies = ['conversations', `market/loja/${rui.user.sub}`, 'market/minha-loja'].map((path) => read(ana, path));
  expect(JSON.stringify(await Promise.all(replies))).not.toMatch(/caloteira|me deve/);
});

test('whoever has paid keeps the number, the report and their stars when the other one marks as sold, cancels and deletes', async ({
  account,
  resident,
  staff,
}) => {
  const [ana, rui, driver, admin] = [await account('Ana'), await account('Rui'), await resident('motorista'), await staff('admin')];
  const { id } = await send(rui, 'market', PHONE);
  const order = await send(ana, `market/${id}/comprar`);
  const { posts } = await read(ana, 'feed');
  const post = posts.find(({ market }: { market?: { id: number } }) => market?.id === id);
  await send(ana, `posts/${post.id}/report`, { reason: 'golpe' });
  await send(rui, `market/${id}/vendido`);
  await send(rui, `market/pedidos/${order.id}/cancelar`);
  expect((await read(ana, `market/${id}`)).item.contact).toBe(PHONE.contact);
  const remove = async (path: string) => (await rui.context.request.delete(`/api/${path}`)).status();
  expect([await remove(`market/${id}`), await remove(`posts/${post.id}`)], 'the report would go, too').toEqual([409, 409]);
  const { reports } = await read(admin, 'admin/reports');
  await send(admin, `admin/reports/${reports[0].id}/resolve`, { action: 'dismiss' });
  expect(await remove(`market/${id}`)).toBe(200);

  const cancelled = async (steps: (keyof ReturnType<typeof atTheWheel>)[], place = THERE) => {
    const ride = await askForRide(ana.context.request);
    const { compartilhamento } = await send(ana, `trazi/rides/${ride.code}/share`);
    const wheel = atTheWheel(driver.context.request, ride);
    for (const step of steps) await wheel[step](place);
    await send(driver, `trazi/rides/${ride.code}/cancel`, { motivo: 'cancelada pelo motorista' });
    return { ride, compartilhamento };
  };
  const rate = async ({ ride }: Awaited<ReturnType<typeof cancelled>>) =>
    (await ana.context.request.post(`/api/trazi/rides/${ride.code}/rate`, { data: { nota: 1 } })).status();
  const readAtHome = async ({ compartilhamento }: Awaited<ReturnType<typeof cancelled>>) =>
    (await read(ana, `trazi/share/${compartilhamento.url.split('/').pop()}`)).error;
  const inVain = await cancelled(['accept', 'arrive', 'driveTo'], { lat: HERE.lat + 0.01, lng: HERE.lng });
  expect(await rate(inVain), 'nobody came to the car, which has driven on').toBe(409);
  expect(await readAtHome(inVain)).toMatch(/cancelou a corrida\. Fale com/);
  expect(await rate(await cancelled(['accept', 'arrive', 'driveTo'])), 'driven without the boarding code').toBe(200);
  const half = await cancelled(['accept', 'arrive', 'start']);
  const { ride } = half;
  await send(ana, `trazi/rides/${ride.code}/rate`, { nota: 1 });
  await send(ana, `trazi/rides/${ride.code}/chat`);
  expect(await readAtHome(half)).toMatch(/cancelou a corrida no caminho/);
  expect((await read(admin, `admin/users?q=${ride.code}`)).users.map(({ sub }: { sub: string }) => sub).sort()).toEqual(
    [ana.user.sub, driver.user.sub].sort(),
  );
});
