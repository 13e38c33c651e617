/*
 * Plays out group conversations with several people at once: open rooms, nicknames, private
 * groups, meetups, bad connections and long histories. Rooms are mostly created through the API
 * and then entered and written in through the page, with small helpers for sending, for a
 * message's options and for reading the log. What matters is often what a second person sees, so
 * many checks compare two pages, or a page with a direct API call. Page routes simulate lost
 * connections and leave those API calls alone.
 */
import type { Locator, Page } from '@playwright/test';
import { DAY_MS } from '../../common/time';
import { expect, type Person, test, type Visitor } from '../support/fixtures';

// Holds for the whole file. Some tests rely on groups that none of them creates, such as room 1
// and "Vizinhos da Rua do Sol".
test.use({ demo: true });

/** Opens a group without tapping through the form; gives its number. */
async function openGroup({ context }: Person, group: object): Promise<number> {
  // The caller's fields are spread last, so a given `name` replaces the default one.
  const reply = await context.request.post('/api/groups', { data: { name: 'Mesa do canto', ...group } });
  // The reply's text serves as the assertion message, so a refusal shows its reason.
  expect(reply.ok(), await reply.text()).toBe(true);
  return (await reply.json()).id;
}

/**
 * Returns after the click, not after delivery; callers wait for the text to appear where they need
 * it.
 */
async function say(page: Page, text: string) {
  await page.getByLabel('Sua mensagem').fill(text);
  await page.getByRole('button', { name: 'Enviar', exact: true }).click();
}

/** Opens a message's options and picks one. */
async function choose(message: Locator, option: string) {
  // The button is looked up inside the message, but the dialog on the whole page, because it is
  // not part of the message's element.
  await message.getByRole('button', { name: 'Opções da mensagem' }).click();
  await message.page().getByRole('dialog').getByRole('button', { name: option }).click();
}

async function openOwnGroups(page: Page) {
  await page.goto('/grupos');
  await page.getByRole('tab', { name: 'Meus grupos' }).click();
}

/**
 * A locator is evaluated anew at each assertion, so this follows the log as messages come and go.
 */
const said = (page: Page) => page.getByRole('log').locator('.text');

test('people talk in an open room under their name or a nickname, answer, report and block', async ({ someone, guest }) => {
  const [ana, beto, visitor] = [await someone('Ana'), await someone('Beto'), await guest()];
  const room = await openGroup(ana, { name: 'Bordado na praça', tema: 'geral' });
  for (const { page } of [ana, beto, visitor]) await page.goto(`/grupos/${room}`);
  for (const { page } of [ana, beto]) await page.getByRole('button', { name: 'Entrar com meu perfil' }).click();
  // Three characters, but a single letter once the blanks are trimmed, so it falls short of the
  // two required.
  await visitor.page.getByLabel('Apelido').fill(' L ');
  await visitor.page.getByRole('button', { name: 'Entrar como visitante' }).click();
  await expect(visitor.page.getByText('Escolha um apelido com pelo menos 2 letras.')).toBeVisible();
  await visitor.page.getByLabel('Apelido').fill('Linha Solta');
  await visitor.page.getByRole('button', { name: 'Entrar como visitante' }).click();
  await expect(visitor.page.getByText('Você está como Linha Solta visitante')).toBeVisible();
  await expect(visitor.page.getByText('Sala vazia — mande a primeira mensagem.')).toBeVisible();

  await say(visitor.page, 'Alguém ensina ponto cheio?');
  const question = ana.page.getByRole('article').filter({ hasText: 'ponto cheio' });
  await expect(question).toContainText('Linha Solta visitante');
  await question.getByRole('button', { name: 'Opções da mensagem' }).click();
  await expect(ana.page.getByRole('dialog').locator('.name')).toHaveText(['Responder', 'Denunciar']); // a visitor cannot be blocked
  await ana.page.getByRole('dialog').getByRole('button', { name: 'Responder' }).click();
  await expect(ana.page.getByLabel('Sua mensagem')).toBeFocused();
  await say(ana.page, 'Ensino sim 🇧🇷');
  const answer = visitor.page.getByRole('article').filter({ hasText: 'Ensino sim' });
  // The quoted question is a button inside the answer, named after its author and text.
  await expect(answer.getByRole('button', { name: 'Linha Solta visitante Alguém ensina ponto cheio?' })).toBeVisible();
  await expect(answer.getByRole('img', { name: '🇧🇷' })).toBeVisible();

  await choose(answer, 'Denunciar');
  // Closing the reasons puts them away, and the same message can still be reported afterwards.
  await answer.getByRole('button', { name: 'Fechar' }).click();
  await expect(answer.getByRole('button', { name: 'Spam' })).toHaveCount(0);
  await choose(answer, 'Denunciar');
  await answer.getByRole('button', { name: 'Spam' }).click();
  await expect(answer).toContainText('Denúncia enviada ✓');

  await say(ana.page, 'Trago agulha amanhã');
  // Also makes sure that Ana's second message has arrived, because the next step takes the last
  // article to be hers. The flag is shown as an image, so the message with it is matched by a
  // pattern.
  await expect(said(beto.page)).toHaveText(['Alguém ensina ponto cheio?', /Ensino sim/, 'Trago agulha amanhã']);
  await choose(beto.page.getByRole('article').last(), 'Bloquear');
  await expect(beto.page.getByText('Você bloqueou Ana.')).toBeVisible();
  // Blocking removes both of Ana's messages at once, and of the three only the visitor's remains.
  await expect(said(beto.page)).toHaveText(['Alguém ensina ponto cheio?']);
  await say(beto.page, 'Eu também quero aprender');
  // The block concerns Beto's view alone: the visitor sees the question, two messages from Ana and
  // one from Beto, which makes 4.
  await expect(said(visitor.page)).toHaveCount(4);
  await expect(said(ana.page), 'whoever answers for a room reads also who has blocked them').toHaveCount(4);
});

test('what is said in a room arrives once and in order over a bad connection, and unsent text waits in its room', { tag: '@long' }, async ({
  someone,
}) => {
  test.setTimeout(120_000);
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const [room, other] = [await openGroup(ana, {}), await openGroup(ana, {})];
  for (const { page } of [ana, beto]) {
    // `room` comes last so that both pages end up there, having already entered `other` as well.
    for (const id of [other, room]) {
      await page.goto(`/grupos/${id}`);
      await page.getByRole('button', { name: 'Entrar com meu perfil' }).click();
    }
    // Counted per page, so each person meets the same pattern of trouble independently of the
    // other.
    let calls = 0;
    await page.route(`**/api/groups/${room}/messages*`, async (route) => {
      // Calls 0, 4, 8 are dropped, calls 1, 5, 9 reach the server but look failed, and the other
      // two of each four pass. The pattern covers reading as well as sending. The second case is
      // the one that would produce duplicates if a repeated message were not recognised.
      const trouble = calls++ % 4;
      if (trouble === 0) return route.abort(); // never arrives
      if (trouble === 1) await route.fetch(); // arrives, and the answer is lost
      return trouble === 1 ? route.abort() : route.continue();
    });
  }
  const texts = (name: string) => Array.from({ length: 25 }, (_, i) => `${name} ${i}`);
  // Both write at the same time, while each person's own messages are entered strictly one after
  // another.
  await Promise.all(
    [ana, beto].map(async ({ page, user }) => {
      for (const text of texts(user.name)) {
        await page.getByLabel('Sua mensagem').fill(text);
        await page.keyboard.press('Enter');
      }
    }),
  );
  for (const { page } of [ana, beto]) {
    // 2 × 25 = 50: a lost message would leave 49, a doubled one would make 51.
    await expect(said(page)).toHaveCount(50, { timeout: 60_000 });
    const all = await said(page).allTextContents();
    // How the two writers interleave is not fixed, so the order is checked for each of them
    // separately.
    for (const name of ['Ana', 'Beto']) expect(all.filter((text) => text.startsWith(name))).toEqual(texts(name));
    await expect(page.getByLabel('Enviando')).toHaveCount(0);
  }

  const field = ana.page.getByLabel('Sua mensagem');
  // Filled in but not sent; it has to outlast the visit to the other room.
  await field.fill('Ainda pensando');
  await ana.page.goto(`/grupos/${other}`);
  // A draft belongs to its room and must not turn up in this one.
  await expect(field).toHaveValue('');
  await say(ana.page, 'Veja www.golpe.example'); // refused: it comes back
  await expect(ana.page.getByText('As salas abertas são só de texto.')).toBeVisible();
  await expect(field).toHaveValue('Veja www.golpe.example');
  await ana.page.goto(`/grupos/${room}`);
  await expect(field).toHaveValue('Ainda pensando');

  // Sent while nothing leaves the page, it is delivered wherever she opens the app next.
  await ana.page.unrouteAll({ behavior: 'ignoreErrors' });
  // Without a trailing star this stops only addresses that end in `/messages`; one with a query
  // still passes.
  await ana.page.route('**/messages', (route) => route.abort());
  await field.press('Enter');
  await expect(ana.page.getByLabel('Enviando')).toBeVisible();
  // The block is still on during this load, so the message has to outlive the page it was written
  // on.
  await ana.page.goto('/feira');
  await ana.page.unrouteAll({ behavior: 'ignoreErrors' });
  // The first load with the connection back. It is not the room's page, so delivery must not
  // depend on opening the room.
  await ana.page.goto('/feira');
  await expect(said(beto.page).last()).toHaveText('Ainda pensando');
});

test('however much somebody has written in a room without a connection, it arrives once that is back', async ({ someone }) => {
  const { page, ...ana } = await someone('Ana');
  // `openGroup` expects a whole person, so the page that was split off is put back in.
  await page.goto(`/grupos/${await openGroup({ page, ...ana }, {})}`);
  await page.getByRole('button', { name: 'Entrar com meu perfil' }).click();
  // Set only after entering the room, so that the messages alone are held up.
  await page.route('**/messages', (route) => route.abort());
  const texts = Array.from({ length: 40 }, (_, i) => `Do ônibus ${i}`);
  for (const text of texts) {
    await page.getByLabel('Sua mensagem').fill(text);
    await page.keyboard.press('Enter');
  }
  await page.unrouteAll({ behavior: 'ignoreErrors' });
  // The complete list is compared, so a gap, a duplicate or a swapped pair among the 40 fails.
  await expect(said(page)).toHaveText(texts, { timeout: 25_000 });
  await expect(page.getByLabel('Enviando')).toHaveCount(0);
});

test('a visitor is known by their browser alone, and is seen in a room only under the chosen name', async ({ someone, guest }) => {
  const [ana, stranger] = [await someone('Ana Maria'), await guest()];
  const room = await openGroup(ana, {});
  // Both people send this same `guestId`. Ana uses it first, which ties it to her; the stranger
  // then gets 403 for it.
  const identity = { comoVisitante: true, apelido: 'Gato', guestId: 'g-12345678' };
  const post = ({ context }: Visitor, path: string, data: object) => context.request.post(`/api/groups/${room}/${path}`, { data });
  expect((await post(ana, 'messages', { ...identity, body: 'Miau' })).status()).toBe(200);
  expect((await post(stranger, 'messages', { ...identity, body: 'Au' })).status()).toBe(403);
  const { messages } = await (await stranger.context.request.get(`/api/groups/${room}/messages`)).json();
  // Ana is signed in, yet the message carries the guest id and no picture.
  expect(messages).toMatchObject([{ sender_sub: 'guest:g-12345678', sender_name: 'Gato', sender_picture: null, apelido: 1 }]);
  // The whole answer is searched, so her account id may not slip out through some other field
  // either.
  expect(JSON.stringify(messages)).not.toContain(ana.user.sub);

  await ana.page.goto(`/grupos/${room}`);
  await ana.page.getByLabel('Apelido').fill('Gato');
  await ana.page.getByRole('button', { name: 'Entrar como visitante' }).click();
  await ana.page.getByRole('tab', { name: 'Quem está na sala' }).click();
  // A single pattern demands exactly one list item, so her profile cannot be listed beside the
  // nickname.
  await expect(ana.page.getByRole('listitem')).toHaveText(/^G?Gato visitante$/);
  await ana.page.keyboard.press('Escape');
  await ana.page.getByRole('button', { name: 'Trocar' }).click();
  // She is now between two identities, having left the nickname and not yet chosen again.
  await ana.page.getByRole('button', { name: 'Entrar com meu perfil' }).waitFor();
  await ana.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange'))); // she comes back to the page
  // The reply to a presence call lists who is there. Had the return to the page announced Ana by
  // her profile, a further name would stand between or beside these two. The stranger needs a
  // `guestId` of their own, as the other one is taken.
  const { participantes } = await (await post(stranger, 'presence', { ...identity, apelido: 'Cão', guestId: 'g-87654321' })).json();
  expect(participantes.map(({ nome }: { nome: string }) => nome)).toEqual(['Gato', 'Cão']);

  const other = await openGroup(ana, { name: 'Mesa da frente' });
  await ana.page.goto(`/grupos/${other}`);
  await ana.page.getByLabel('Apelido').fill('Lua');
  await ana.page.getByRole('button', { name: 'Entrar como visitante' }).click();
  await say(ana.page, 'Ninguém me conhece');
  await expect(ana.page.getByRole('article')).toContainText('Ninguém me conhece');
  // Read through the stranger's session, so this is what others get to see, not Ana's own view.
  const read = async () => (await (await stranger.context.request.get(`/api/groups/${other}/messages`)).json()).messages;
  // Polled because her page may show the message before the server has it.
  await expect.poll(read).toMatchObject([{ sender_name: 'Lua' }]);
  // `participantes[0]` is "Gato", Ana's entry in the first room. The id beside "Lua" must differ,
  // or anyone could link the two names.
  expect((await read())[0].sender_sub, 'that both are one person').not.toBe(participantes[0].pkey);
});

test('an open room takes no insult, and invented visitors do not move it up', async ({ account, guest }) => {
  const [ana, beto, caio, visitor] = [await account('Ana'), await account('Beto'), await account('Caio'), await guest()];
  const create = async (name: string) => (await (await ana.context.request.post('/api/groups', { data: { name } })).json()).id;
  const [room, other] = [await create('Mesa do canto'), await create('Mesa da frente')];
  const post = async ({ context }: Pick<Visitor, 'context'>, path: string, data: object) =>
    (await context.request.post(`/api/groups${path}`, { data })).status();
  // The number ends the id: `nickname(2)` has `g-1234562`, so a different number makes a different
  // visitor under the same name.
  const nickname = (number = 0) => ({ comoVisitante: true, apelido: 'Gato', guestId: `g-123456${number}` });

  const insult = 'Vendo notas falsas';
  // The same text is refused wherever it would become visible: as a room's name, in a member's
  // message, in a visitor's message and as a nickname.
  expect(await post(ana, '', { name: insult })).toBe(400);
  expect(await post(ana, `/${room}/messages`, { body: insult })).toBe(400);
  expect(await post(visitor, `/${room}/messages`, { ...nickname(), body: insult })).toBe(400);
  expect(await post(visitor, `/${room}/presence`, { ...nickname(), apelido: insult })).toBe(400);

  expect(await post(visitor, `/${room}/messages`, { ...nickname(), body: 'Oi' })).toBe(200);
  // Two members are present in `other`, which has no message at all.
  for (const who of [beto, caio]) await post(who, `/${other}/presence`, {});
  // Runs from 2 to 7, which makes six visitors. The cookies are cleared before each, so the server
  // meets a seemingly new browser every time.
  for (let i = 2; i < 8; i++) {
    await visitor.context.clearCookies();
    expect(await post(visitor, `/${room}/presence`, nickname(i))).toBe(200);
  }
  const { groups } = await (await visitor.context.request.get('/api/groups')).json();
  // Two members outweigh a message and six nicknames from one visitor, although each nickname was
  // accepted with 200.
  expect(groups.slice(0, 2)).toMatchObject([{ id: other }, { id: room }]);
});

test('the next person on a device inherits neither the nickname nor the anonymous messages', async ({ someone, account }) => {
  const [ana, beto] = [await someone('Ana'), await account('Beto')];
  const { page, context } = ana;
  const enterAs = async (nickname: string) => {
    await page.getByLabel('Apelido').fill(nickname);
    await page.getByRole('button', { name: 'Entrar como visitante' }).click();
  };
  await page.goto(`/grupos/${await openGroup(ana, {})}`);
  await enterAs('Gata Parda');
  await say(page, 'Um desabafo');
  const message = page.getByRole('article').filter({ hasText: 'Um desabafo' });
  // The class marks a message as one's own; the steps below check that it does not pass to the
  // next person.
  await expect(message).toContainClass('mine');

  // Her session ends without a sign-out, so nothing has been erased: first a guest comes, then another member.
  await context.clearCookies({ path: '/' });
  // `null` is the guest's turn without a login. In the second turn the login goes through the
  // shared context, so the page has the session after its reload.
  for (const next of [null, beto.user.username]) {
    if (next) await context.request.post('/api/auth/login', { data: { login: next, senha: 'segredo123' } });
    await page.reload();
    await expect(page.getByRole('heading', { name: next ? 'Como você quer entrar?' : 'Entrar na sala' })).toBeVisible();
    await enterAs('Outro');
    // The message keeps the old nickname, although the browser has just entered under another one.
    await expect(message).toContainText('Gata Parda');
    await expect(message).not.toContainClass('mine');
  }
});

test('a private group is for those whom its people let in, and only as long as they do', async ({ someone, resident }) => {
  const [marina, beto, carla] = [await resident('marina'), await someone('Beto'), await someone('Carla')];
  await openOwnGroups(carla.page);
  await carla.page.getByRole('button', { name: 'Criar grupo privado' }).click();
  await carla.page.getByLabel('Nome').fill('Família');
  await carla.page.locator('#grupo-publish').click();
  // Carla's account has no verified badge, so the form is refused and she stays outside until the
  // group is made by Marina.
  await expect(carla.page.getByText('Grupos privados com voz são exclusivos para usuários com selo verificado.')).toBeVisible();

  await openOwnGroups(marina.page);
  await marina.page.getByRole('button', { name: 'Criar grupo privado' }).click();
  await marina.page.getByLabel('Nome').fill('Família');
  await marina.page.locator('#grupo-publish').click();
  await expect(marina.page.getByRole('heading', { name: 'Família' })).toBeVisible();
  const address = new URL(marina.page.url()).pathname;
  // Turns a path such as `/grupos/12` into `/api/groups/12`, so that the same group can be asked
  // for directly.
  const calls = address.replace('/grupos', '/api/groups');
  await say(marina.page, 'Almoço no domingo');
  // Kept as a locator because the tab is opened again after a reload.
  const run = marina.page.getByRole('tab', { name: 'Administração do grupo' });
  await run.click();
  await marina.page.getByLabel('Quem você convida').fill(`@${beto.user.username}`);
  await marina.page.getByRole('button', { name: 'Convidar' }).click();
  await expect(marina.page.getByText('Beto recebeu o convite.')).toBeVisible();

  await openOwnGroups(beto.page);
  await beto.page.getByRole('button', { name: 'Aceitar' }).click();
  // Whoever accepts an invitation also reads what was said before.
  await expect(said(beto.page)).toHaveText(['Almoço no domingo']);

  await carla.page.goto(address);
  await expect(carla.page.getByRole('log')).toHaveText(/^Grupo privado: só entra quem recebeu convite/);
  await say(carla.page, 'Posso ir?');
  await expect(carla.page.getByText('Este grupo é privado. Peça para entrar.')).toBeVisible();
  const ask = (path: string) => carla.context.request.get(`${calls}${path}`);
  // The page hides these from outsiders, but the server has to refuse them by itself too.
  for (const path of ['/messages', '/events', '/reports']) expect((await ask(path)).status(), path).toBe(403);
  // The group itself can be looked up from outside, but its lists come back empty, and so does the
  // last message, although one has been written.
  expect(await (await ask('')).json()).toMatchObject({ members: [], pedidos: [], convites: [], group: { last_message: '' } });
  // An outsider cannot let herself in by approving her own entry.
  expect((await carla.context.request.post(`${calls}/pedidos/${carla.user.sub}/aprovar`, { data: {} })).status()).toBe(403);

  await carla.page.getByRole('button', { name: 'Pedir para entrar' }).click();
  await expect(carla.page.getByText('Pedido de entrada aguardando aprovação')).toBeVisible();
  // Loads the page anew so that Carla's request is there to approve.
  await marina.page.reload();
  await run.click();
  await marina.page.getByRole('button', { name: 'Aprovar' }).click();
  await expect(marina.page.getByRole('button', { name: 'Aprovar' })).toHaveCount(0);
  await carla.page.reload();
  await expect(said(carla.page)).toHaveText(['Almoço no domingo']);
  // Planned for a day from now while she is a member; the meetup's id is needed after her removal.
  const planned = await carla.context.request.post(`${calls}/events`, { data: { title: 'Cinema', startsAt: Date.now() + DAY_MS } });
  const { id: meetup } = await planned.json();

  await marina.page.getByRole('tab', { name: 'Membros do grupo' }).click();
  await marina.page.locator('.row', { hasText: 'Carla' }).getByRole('button', { name: 'Remover' }).click();
  await marina.page.getByRole('dialog', { name: 'Remover Carla?' }).getByRole('button', { name: 'Remover' }).click(); // her meetup goes, too
  await expect(carla.page.getByRole('log')).toHaveText(/^Grupo privado/); // without a tap
  // Answers the meetup of someone who has been removed. The reply is not checked; what counts is
  // that Carla hears nothing of it.
  await marina.context.request.post(`/api/groups/events/${meetup}/rsvp`, { data: { answer: 'vou' } });
  const { notifications } = await (await carla.context.request.get('/api/notifications')).json();
  expect(notifications.map(({ kind }: { kind: string }) => kind)).not.toContain('event');

  await beto.page.getByRole('button', { name: 'Sobre e opções' }).click();
  await beto.page.getByRole('button', { name: 'Sair do grupo' }).click();
  await beto.page.getByRole('dialog', { name: 'Sair do grupo?' }).getByRole('button', { name: 'Sair do grupo' }).click();
  await expect(beto.page).toHaveURL('/grupos');
  // Leaving takes effect on the server as well, not just in the page he is sent away from.
  expect((await beto.context.request.get(`${calls}/messages`)).status()).toBe(403);

  await marina.page.getByRole('button', { name: 'Sobre e opções' }).click();
  await marina.page.getByRole('button', { name: 'Sair do grupo' }).click();
  // Carla was removed and Beto has left, so Marina is the last one and the dialog speaks of
  // deleting the group. It is not confirmed here.
  await expect(marina.page.getByRole('dialog', { name: 'Sair e apagar o grupo?' })).toContainText('Você é a última pessoa aqui.');
});

test('a group arranges where it meets', async ({ resident }) => {
  const [marina, caio] = [await resident('marina'), await resident('caio')];
  for (const { page } of [marina, caio]) await openOwnGroups(page);
  await marina.page.getByRole('link', { name: 'Vizinhos da Rua do Sol' }).click();
  await marina.page.getByRole('tab', { name: 'Encontros do grupo' }).click();
  await marina.page.getByLabel('O que vai rolar?').fill('Cinema na laje');
  await marina.page.getByLabel('Data e hora').fill('2020-01-01T20:00');
  await marina.page.getByRole('button', { name: 'Marcar' }).click();
  await expect(marina.page.getByText('Escolha uma data futura.')).toBeVisible();
  // The first of January next year lies ahead on whatever day the test runs.
  await marina.page.getByLabel('Data e hora').fill(`${new Date().getFullYear() + 1}-01-01T20:00`);
  await marina.page.getByRole('button', { name: 'Marcar' }).click();
  // The year is optional in the pattern, so both ways of writing the date are accepted.
  await expect(marina.page.getByRole('article', { name: 'Cinema na laje' })).toContainText(/01 de jan\.( de \d{4})?, 20:00 · por Marina/);

  await caio.page.getByRole('link', { name: 'Vizinhos da Rua do Sol' }).click();
  await caio.page.getByRole('tab', { name: 'Encontros do grupo' }).click();
  const meetup = caio.page.getByRole('article', { name: 'Cinema na laje' });
  await meetup.getByRole('button', { name: 'Vou' }).click();
  await expect(meetup).toContainText('1 vão');
  await expect(meetup.getByRole('button', { name: 'Vou' })).toHaveAttribute('aria-pressed', 'true');

  await marina.page.getByRole('tab', { name: 'Membros do grupo' }).click();
  // Caio has said he is coming, so his removal must bring the count from 1 back to 0.
  await marina.page.locator('#grupo-membros .row', { hasText: 'Caio' }).getByRole('button', { name: 'Remover' }).click();
  await expect(marina.page.locator('#grupo-membros')).not.toContainText('Caio');
  await marina.page.getByRole('tab', { name: 'Encontros do grupo' }).click();
  await expect(marina.page.getByRole('article', { name: 'Cinema na laje' }), 'who has left is not expected').toContainText('0 vão');
});

test('a room that did not arrive can be asked for again', async ({ someone }) => {
  const { page } = await someone('Ana');
  // Only the first request fails, which leaves the retry free to succeed.
  await page.route('**/api/groups/1', (route) => route.abort(), { times: 1 });
  await page.goto('/grupos/1');
  await expect(page.getByText('Sem conexão com a Voralê.')).toBeVisible();
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.getByRole('heading', { name: 'Recife sem alagar' })).toBeVisible();
  // A room that does not exist gets a message of its own, different from the one for a lost
  // connection.
  await page.goto('/grupos/99999');
  await expect(page.getByText('Sala não encontrada.')).toBeVisible();
});

test('a room with thousands of messages opens at the newest and lets people read back', async ({ someone, account }) => {
  const ana = await someone('Ana');
  const room = await openGroup(ana, {});
  const writers = [ana, ...(await Promise.all(['Beto', 'Caio', 'Davi', 'Eva'].map((name) => account(name))))];
  // Each message is awaited before the next, so the numbers match the order in the room. The five
  // writers take turns: message 7 has 7 % 5 = 2 and comes from Caio.
  for (let i = 0; i < 120; i++)
    await writers[i % writers.length]?.context.request.post(`/api/groups/${room}/messages`, { data: { body: `Mensagem ${i}` } });
  await ana.page.goto(`/grupos/${room}`);
  await ana.page.getByRole('button', { name: 'Entrar com meu perfil' }).click();
  await expect(said(ana.page).last()).toBeInViewport();
  // Only the newest 50 of 120 are loaded, numbers 70 to 119.
  await expect(said(ana.page)).toHaveCount(50);
  const oldest = said(ana.page).filter({ hasText: 'Mensagem 70' });
  // Number 70 is the oldest one loaded, so scrolling to it fetches the 50 before it, 20 to 69.
  await oldest.scrollIntoViewIfNeeded();
  await expect(said(ana.page)).toHaveCount(100);
  await expect(oldest).toBeInViewport(); // what is being read stays
  // The last step back brings the remaining 20, and the full comparison below shows that the
  // portions join without gaps or repeats.
  await said(ana.page).first().scrollIntoViewIfNeeded();
  await expect(said(ana.page)).toHaveText(Array.from({ length: 120 }, (_, i) => `Mensagem ${i}`));
});
