import type { PollEstudio, SalaEstudio } from '../../client/estudio/records';
import { type Account, expect, test } from '../support/fixtures';
import { hire } from '../support/staff';

test.use({ settings: { STUDIO_CAMERA_S: '12', STUDIO_DIRECTOR_S: '20' } });

const SALAS = '/api/estudio/salas';

const call = async ({ context }: Account, path: string, data = {}) => {
  const reply = await context.request.post(SALAS + path, { data });
  return { status: reply.status(), ...(await reply.json().catch(() => ({}))) };
};

async function poll({ context }: Account, code: string, desde: number, papel = 'fonte'): Promise<PollEstudio & { status: number }> {
  const reply = await context.request.get(`${SALAS}/${code}?desde=${desde}&papel=${papel}`);
  return { status: reply.status(), ...(await reply.json()) };
}

const camerasOf = ({ sala }: { sala: SalaEstudio }) => sala.membros.filter(({ papel }) => papel === 'fonte').length;

test('a room has one director and four cameras, and signals reach only whom they are for', async ({ account }) => {
  const people = await Promise.all(['Ana', 'Beto', 'Caio', 'Duda', 'Edu', 'Fabi'].map((name) => account(name)));
  const [ana, beto, caio, duda, edu, fabi] = people as [Account, Account, Account, Account, Account, Account];
  const { codigo, sala } = await call(ana, '', { titulo: ' Piloto ', formato: 'vertical' });
  expect(codigo).toMatch(/^[A-Z0-9]{6}$/);
  expect(sala).toMatchObject({ titulo: 'Piloto', formato: 'vertical', membros: [{ sub: ana.user.sub, papel: 'diretor' }] });

  for (const person of [beto, caio, duda, edu, beto]) expect((await call(person, `/${codigo}/entrar`)).eu).toBe(person.user.sub);
  expect(await call(fabi, `/${codigo}/entrar`)).toMatchObject({ status: 409, error: expect.stringContaining('4 câmeras') });
  expect((await poll(fabi, codigo, 0)).status).toBe(403);
  expect((await call(beto, '/AAAAA0/entrar')).status).toBe(404);

  const offer = (sdp: string) => ({ para: beto.user.sub, tipo: 'oferta', dados: { type: 'offer', sdp } });
  const candidate = { para: beto.user.sub, tipo: 'candidato', dados: { candidate: 'a' } };
  for (const signal of [offer('old'), candidate, offer('new'), candidate])
    expect((await call(ana, `/${codigo}/sinal`, signal)).status).toBe(204);
  for (const reading of ['once', 'again']) {
    const { eventos } = await poll(beto, codigo, sala.seq);
    expect(
      eventos.map(({ tipo, dados }) => [tipo, 'sdp' in dados && dados.sdp]),
      reading,
    ).toEqual([
      ['oferta', 'new'],
      ['candidato', false],
    ]);
  }
  const { desde, eventos } = await poll(caio, codigo, sala.seq);
  expect([desde > 0, eventos]).toEqual([true, []]);
  const { membros } = (await poll(ana, codigo, desde, 'diretor')).sala;
  expect(membros.map(({ nome }) => nome)).toEqual(['Ana', 'Beto', 'Caio', 'Duda', 'Edu']); // Beto entered anew, and kept his place

  // Whoever floods the director neither fills the server's memory nor pushes out what the others send.
  const toDirector = (person: Account, candidate: string) =>
    call(person, `/${codigo}/sinal`, { para: ana.user.sub, tipo: 'candidato', dados: { candidate } });
  await toDirector(beto, 'a');
  await Promise.all(Array.from({ length: 50 }, () => toDirector(caio, 'x'.repeat(90_000))));
  const waiting = (await poll(ana, codigo, desde, 'diretor')).eventos;
  expect(waiting[0]).toMatchObject({ de: beto.user.sub });
  expect(JSON.stringify(waiting).length).toBeLessThan(1_000_000);

  const refused: [Account, string, object][] = [
    [caio, 'sinal', candidate], // cameras do not talk with each other
    [caio, 'sinal', { ...offer('x'), para: ana.user.sub }],
    [fabi, 'sinal', candidate],
    [caio, 'corte', { para: caio.user.sub }],
    [caio, 'gravando', { gravando: true }],
    [caio, 'formato', { formato: 'horizontal' }],
  ];
  for (const [person, action, body] of refused) expect((await call(person, `/${codigo}/${action}`, body)).status, action).toBe(403);

  for (const [action, body] of Object.entries({
    corte: { para: caio.user.sub },
    gravando: { gravando: true },
    formato: { formato: 'horizontal' },
  }))
    await call(ana, `/${codigo}/${action}`, body);
  expect((await poll(caio, codigo, desde)).sala).toMatchObject({ corte: caio.user.sub, gravando: true, formato: 'horizontal' });

  await call(ana, `/${codigo}/corte`); // nobody is on the stage now
  expect((await poll(caio, codigo, desde)).sala.corte).toBeNull();

  await call(ana, '', {}); // she opens another one
  expect((await poll(beto, codigo, desde)).eventos.at(-1)).toMatchObject({
    tipo: 'fim',
    dados: { motivo: expect.stringContaining('outra sala') },
  });
});

test('nobody says goodbye by closing the page: a silent camera is dropped, and a room ends with its director', async ({
  account,
  changeTown,
}) => {
  test.slow(); // it waits for silence
  const [ana, beto] = [await account('Ana'), await account('Beto')];
  const { codigo, sala } = await call(ana, '', {});
  await call(beto, `/${codigo}/entrar`);
  await changeTown(''); // a restart ends nothing
  expect(camerasOf(await poll(ana, codigo, sala.seq, 'diretor'))).toBe(1);
  await poll(beto, codigo, sala.seq);
  await expect.poll(async () => camerasOf(await poll(ana, codigo, sala.seq, 'diretor')), { timeout: 30_000 }).toBe(0);

  const entryOf = async () => (await call(beto, `/${codigo}/entrar`)).sala.membros.at(-1).entrou;
  const [before, now] = [await entryOf(), await entryOf()];
  await call(beto, `/${codigo}/sair?entrou=${before}`); // the page before a reload, overtaken by the one after
  expect(camerasOf(await poll(ana, codigo, sala.seq, 'diretor'))).toBe(1);
  await call(beto, `/${codigo}/sair?entrou=${now}`);
  expect(camerasOf(await poll(ana, codigo, sala.seq, 'diretor'))).toBe(0);

  await call(beto, `/${codigo}/entrar`);
  await expect
    .poll(async () => (await poll(beto, codigo, sala.seq)).eventos?.map(({ tipo }) => tipo), { timeout: 40_000 })
    .toContain('fim');
  expect((await call(beto, `/${codigo}/entrar`)).status).toBe(404);
});

test('whoever is suspended is out of the recording at once, and a suspended director ends it', async ({ account, changeTown }) => {
  const [ana, beto, caio, staff] = [await account('Ana'), await account('Beto'), await account('Caio'), await account('Equipe')];
  await changeTown(hire(`id = '${staff.user.sub}'`));
  const { codigo, sala } = await call(ana, '', {});
  for (const camera of [beto, caio]) await call(camera, `/${codigo}/entrar`);
  const suspend = ({ user }: Account) => staff.context.request.post(`/api/admin/users/${user.sub}/block`, { data: {} });
  await suspend(beto);
  await expect.poll(async () => camerasOf(await poll(ana, codigo, sala.seq, 'diretor'))).toBe(1);
  await suspend(ana);
  await expect.poll(async () => (await poll(caio, codigo, sala.seq)).eventos?.map(({ tipo }) => tipo)).toContain('fim');
});
