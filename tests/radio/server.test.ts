import type { CanaisRadio, EventoRadio, PollRadio, SalaRadio, SinalRadio, VezNoAr } from '../../client/radio/records';
import { DAY_MS } from '../../common/time';
import { signUp } from '../server/requests';
import { expect, test } from '../support/fixtures';
import type { Server } from '../support/server';
import { hire } from '../support/staff';

const CITY = 'cidade:recife-pe';

/** Somebody's page, as far as the server knows it: it sends signals, and asks for events again and again. */
async function tuneIn(server: Server, canal = CITY) {
  const { cookie, send } = await signUp(server);
  const post = async <T>(path: string, body: object) => {
    const reply = await send(path, JSON.stringify(body));
    return { status: reply.status, ...(reply.status === 204 ? {} : await reply.json()) } as T & { status: number; error?: string };
  };
  const signal = <T = SalaRadio>(body: Partial<SinalRadio> & { acao: SinalRadio['acao'] }) =>
    post<T>('/api/radio/sinal', { canal, ...body });
  let cursor = 0;
  const poll = async () => {
    const reply = await fetch(`${server.url}/api/radio/poll?desde=${cursor}`, { headers: { cookie } });
    const news = (await reply.json()) as PollRadio;
    cursor = news.seq || cursor;
    return { status: reply.status, ...news };
  };
  /** Polls until an event is as expected. */
  const hear = async (isExpected: (event: EventoRadio) => unknown) => {
    for (;;) {
      const found = (await poll()).eventos.find(isExpected);
      if (found) return found;
    }
  };
  const hearState = (isExpected: (state: SalaRadio) => unknown) =>
    hear((event) => {
      if (event.tipo !== 'estado') return false;
      ouvintes = event.estado.ouvintes ?? ouvintes;
      return isExpected({ ...event.estado, ouvintes });
    });
  let { eu, ouvintes } = await signal({ acao: 'entrar' });
  await poll();
  return { eu, cookie, send, post, signal, press: () => signal<VezNoAr>({ acao: 'pedir' }), poll, hear, hearState };
}

type Page = Awaited<ReturnType<typeof tuneIn>>;
const tuneInMany = (server: Server, count: number) => Promise.all(Array.from({ length: count }, () => tuneIn(server)));

test('ten press at once: one speaks, and the others have their turns in line', async ({ town }) => {
  const pages = await tuneInMany(town, 10);
  const presses = await Promise.all(pages.map(async (page) => ({ page, ...(await page.press()) })));
  const [speaker, ...others] = presses.filter(({ vez }) => vez);
  expect(others).toEqual([]);
  const queue = presses.filter(({ vez }) => !vez).sort((one, other) => Number(one.posicao) - Number(other.posicao));
  expect(queue.map(({ posicao }) => posicao)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);
  const [first, second] = queue.map(({ page }) => page) as [Page, Page];
  expect(await second.press()).toMatchObject({ vez: false, posicao: 2, falanteSub: speaker?.page.eu });

  expect(await speaker?.page.signal({ acao: 'soltar' })).toMatchObject({ falanteSub: null, convocado: { sub: first.eu } });
  expect(await speaker?.page.press()).toMatchObject({ vez: false, posicao: 9 }); // it is the first one's turn, not whoever is quick
  expect(await first.press()).toMatchObject({ vez: true, falanteSub: first.eu, convocado: null });
  await second.hearState(({ falanteSub }) => falanteSub === first.eu);
  await first.signal({ acao: 'sair' });
  await second.hearState(({ convocado }) => convocado?.sub === second.eu);
});

test.describe('with little patience', () => {
  test.use({ settings: { RADIO_TURN_S: '1', RADIO_CALL_S: '1', RADIO_IDLE_S: '3' } });

  test('the floor goes on when its time is up, when its speaker vanishes and when nobody takes it', async ({ town }) => {
    const [ana, beto, caio] = (await tuneInMany(town, 3)) as [Page, Page, Page];
    await ana.press();
    await beto.press();
    await caio.press();
    const [timeout] = await Promise.all([
      ana.hear(({ tipo }) => tipo === 'tempo'),
      caio.hearState(({ convocado }) => convocado?.sub === beto.eu), // who has gone, and does not press
    ]);
    expect(timeout).toMatchObject({ canal: CITY, para: ana.eu });
    await caio.hearState(({ convocado }) => convocado?.sub === caio.eu);
    await caio.hearState(({ convocado, ouvintes }) => !convocado && ouvintes.length === 1);
    expect((await beto.poll()).canais).toEqual([]);
  });
});

test.describe('with long turns', () => {
  test.use({ settings: { RADIO_TURN_S: '600', RADIO_IDLE_S: '2' } });

  test('a speaker whose page has vanished frees the channel', async ({ town }) => {
    const [ana, beto] = (await tuneInMany(town, 2)) as [Page, Page];
    await ana.press();
    await beto.hearState(({ falanteSub }) => falanteSub === ana.eu);
    await beto.hearState(({ falanteSub }) => !falanteSub);
    expect(await beto.press()).toMatchObject({ vez: true });
  });
});

test('only those who may hear the speaker are connected to them', async ({ town }) => {
  const [ana, beto, caio, davi] = (await tuneInMany(town, 4)) as [Page, Page, Page, Page];
  const offer = (page: Page, alvo: string, sdp: string) => page.signal({ acao: 'oferta', alvo, dados: { type: 'offer', sdp } });
  await ana.press();
  await offer(beto, caio.eu, 'to somebody who does not speak');
  await offer(beto, ana.eu, 'from Beto');
  expect(await ana.hear(({ tipo }) => tipo === 'oferta')).toMatchObject({ de: beto.eu, dados: { sdp: 'from Beto' } });

  // A block ends what the two hear of each other, also in the middle of a turn.
  await ana.post(`/api/users/${beto.eu}/block`, {});
  await Promise.all([
    beto.hearState(({ falanteSub, ouvintes }) => !falanteSub && !ouvintes.some(({ sub }) => sub === ana.eu)),
    ana.hearState(({ ouvintes }) => !ouvintes.some(({ sub }) => sub === beto.eu)),
  ]);
  expect(await beto.press()).toMatchObject({ vez: false, falante: '' });

  // Whoever signs out leaves the channel, with all that was on its way to them.
  await caio.send('/sair', '');
  await ana.hearState(({ ouvintes }) => !ouvintes.some(({ sub }) => sub === caio.eu));
  expect((await caio.poll()).status).toBe(401);

  await offer(beto, ana.eu, 'from somebody blocked');
  await offer(davi, ana.eu, 'from Davi');
  expect(await ana.hear(({ tipo }) => tipo === 'oferta')).toMatchObject({ de: davi.eu });
});

test('a room is for those whom its owner invites, until the owner sends them away', async ({ town, changeTown }) => {
  const [ana, beto] = (await tuneInMany(town, 2)) as [Page, Page];
  expect((await ana.post('/api/radio/sala', { nome: 'Mecânicos do Centro' })).status).toBe(403);
  await changeTown(`UPDATE accounts SET badge = 'azul' WHERE id = '${ana.eu}'`);
  const { canal, convite } = await ana.post<{ canal: string; convite: string }>('/api/radio/sala', { nome: 'Mecânicos do Centro' });
  const enter = { acao: 'entrar', canal } as const;
  await ana.signal(enter);
  expect((await beto.signal(enter)).status).toBe(404);
  expect((await beto.post('/api/radio/convite', { canal })).status).toBe(403);
  const token = new URL(convite).searchParams.get('convite');
  expect(await beto.post('/api/radio/convite/aceitar', { token })).toMatchObject({ canal, nome: 'Mecânicos do Centro' });
  expect(await beto.signal(enter)).toMatchObject({ ouvintes: [{ sub: ana.eu }, { sub: beto.eu }], moderador: false });

  const moderate = (page: Page, op: string, alvo: string) => page.post<SalaRadio>('/api/radio/sinal', { acao: 'moderar', canal, op, alvo });
  const press = () => beto.signal<VezNoAr>({ acao: 'pedir', canal });
  expect((await moderate(beto, 'silenciar', ana.eu)).status).toBe(403);
  expect(await press()).toMatchObject({ vez: true });
  expect(await moderate(ana, 'silenciar', beto.eu)).toMatchObject({ falanteSub: null, silenciados: [beto.eu] });
  await beto.hear(({ tipo }) => tipo === 'derrubado');
  expect((await press()).status).toBe(403);
  await moderate(ana, 'liberar', beto.eu);
  expect(await press()).toMatchObject({ vez: true });
  expect(await moderate(ana, 'bloquear', beto.eu)).toMatchObject({ falanteSub: null, ouvintes: [{ sub: ana.eu }] });
  await beto.hear(({ tipo }) => tipo === 'expulso');
  expect((await beto.post('/api/radio/convite/aceitar', { token })).status, 'the link that they had').toBe(404);
  expect(await beto.signal(enter)).toMatchObject({ status: 403, error: 'Você foi bloqueado deste canal por um moderador.' });
  expect((await beto.signal({ ...enter, canal: canal.replace(':', ':0') })).status).toBe(404); // the room has no second name

  // Whoever is out does not learn either who speaks there.
  const roomsOf = async ({ cookie }: Page) => {
    const reply = await fetch(`${town.url}/api/radio/canais`, { headers: { cookie } });
    return ((await reply.json()) as CanaisRadio).salas.map(({ chave }) => chave);
  };
  expect(await roomsOf(beto)).toEqual([]);
  const { url } = await ana.post<{ url: string }>('/api/radio/convite', { canal });
  await beto.post('/api/radio/convite/aceitar', { token: new URL(url).searchParams.get('convite') });
  expect(await roomsOf(beto)).toEqual([canal]);
  expect((await beto.post('/api/radio/favorito', { canal, ativo: true })).status).toBe(200);
  await beto.signal(enter);
  expect(await beto.poll()).toMatchObject({ canais: [canal], favoritos: [{ chave: canal }] });
  await ana.post(`/api/users/${beto.eu}/block`, {});
  await expect.poll(beto.poll).toMatchObject({ canais: [], favoritos: [] });
  expect(await roomsOf(beto)).toEqual([]);
  const again = await tuneIn(town);
  const known = new URL(url).searchParams.get('convite');
  expect((await again.post('/api/radio/convite/aceitar', { token: known })).status, 'with another account').toBe(404);
});

test('the staff stop also whoever has blocked them, and what they impose lapses where nobody may be there to lift it', async ({
  town,
  changeTown,
}) => {
  const [ana, beto, caio] = (await tuneInMany(town, 3)) as [Page, Page, Page];
  await changeTown(hire(`id = '${ana.eu}'`, 'moderador'));
  const canal = 'socorro:recife-pe';
  const enter = (page: Page) => page.signal({ acao: 'entrar', canal });
  await beto.post('/api/blocks', { sub: ana.eu });
  for (const page of [beto, ana]) await enter(page);
  await beto.signal({ acao: 'pedir', canal });
  expect(await enter(ana)).toMatchObject({ falanteSub: beto.eu, semSom: true, ouvintes: [{ sub: beto.eu }, { sub: ana.eu }] });

  const impose = (op: string, { eu: alvo }: Page) => ana.post<SalaRadio>('/api/radio/sinal', { acao: 'moderar', canal, op, alvo });
  expect(await impose('bloquear', beto)).toMatchObject({ falanteSub: null, ouvintes: [{ sub: ana.eu }] });
  expect(await enter(beto)).toMatchObject({ status: 403, error: expect.stringContaining('Você pode voltar em') });
  await enter(caio);
  expect(await impose('silenciar', caio)).toMatchObject({ silenciados: [caio.eu] });
  expect(await caio.signal({ acao: 'pedir', canal })).toMatchObject({ status: 403 });
  await changeTown(`UPDATE radio_restrictions SET created_at = created_at - ${DAY_MS}`);
  expect(await enter(beto)).toMatchObject({ status: 200 });
  expect(await enter(caio)).toMatchObject({ silenciados: [] });
  expect(await caio.signal({ acao: 'pedir', canal })).toMatchObject({ vez: true });
});

test('a neighbourhood’s channel is called like one, and is found among hundreds', async ({ town, changeTown }) => {
  const ana = await tuneIn(town);
  await changeTown(`UPDATE accounts SET badge = 'azul'; WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 150)
    INSERT INTO radio_neighborhoods (city, slug, name) SELECT 'recife-pe', 'alto-' || i, 'Alto ' || i FROM n`);
  const create = async (bairro: string) => (await ana.post('/api/radio/canal', { cidade: 'recife-pe', bairro })).status;
  for (const name of ['Ajuda e Socorro', 'Ajuda & Socorro Recife', 'SOS Recife', 'S.A.M.U.', 'Polícia Militar 190', 'Rádio Recife'])
    expect(await create(name), name).toBe(409);
  for (const name of ['Nossa Senhora do Socorro', 'Bombeiros do Forró', 'Km 192', 'Vila Mariana'])
    expect(await create(name), name).toBe(200);
  const reply = await fetch(`${town.url}/api/radio/canais?busca=vila%20mar`, { headers: { cookie: ana.cookie } });
  expect(((await reply.json()) as CanaisRadio).bairros.map(({ nome }) => nome)).toContain('Vila Mariana');
});
