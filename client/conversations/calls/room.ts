import { blockReload } from '../../shell/boot/reload-guard';
import { aviso } from './aviso';
import { Connection, carregarIce } from './connection';
import { midiaComPrazo, release } from './microphone';
import type { EstadoSala, EventoSala } from './records';
import { post, type SinalSala } from './signals';

/** The voice room of a group that the person is in. It stays while they look at other views. */
interface Sala extends EstadoSala {
  grupo: number;
  eu: string;
  /** The stay that this page began. */
  entrouEm: number;
  /** Asked for once; who connects waits for the answer, or would never be heard. */
  microphone: Promise<MediaStream | null>;
  stream: MediaStream | null;
  lines: Map<string, Promise<Connection>>;
  done(): void;
}

let sala: Sala | null = null;

export const salaAtual = () => sala;

let changed = () => {};

/** Called whenever the room has changed. */
export function onRoom(listener: () => void) {
  changed = listener;
}

/** The person's own entry: what they may do and whether they are heard. */
export const mine = (room: Sala) => room.participantes.find(({ sub }) => sub === room.eu);

/** The way in, while somebody is on it. What the others send at once waits for its end. */
let entering: Promise<void> | undefined;

export async function entrarSala(grupo: number) {
  if (entering) return; // a second tap
  if (sala?.grupo === grupo) return changed();
  await sairSala();
  entering = enter(grupo).finally(() => (entering = undefined));
  await entering;
}

async function enter(grupo: number) {
  const reply = await post<EstadoSala & { eu: string }>({ tipo: 'sala', grupo, acao: 'entrar' });
  const { ok, error, eu = '', limite = 2, versao = 0, participantes = [] } = reply;
  const entrouEm = participantes.find(({ sub }) => sub === eu)?.entrouEm;
  if (!ok || !entrouEm) return aviso(error ?? '');
  const microphone = midiaComPrazo().then(mute);
  const room: Sala = {
    grupo,
    eu,
    entrouEm,
    limite,
    versao,
    participantes,
    microphone,
    stream: null,
    lines: new Map(),
    done: blockReload('talking'),
  };
  sala = room;
  changed();
  void openLines(room);
}

/** Nobody is heard before the room lets them speak. */
function mute(stream: MediaStream | null) {
  for (const track of stream?.getAudioTracks() ?? []) track.enabled = false;
  return stream;
}

async function openLines(room: Sala) {
  const stream = await room.microphone;
  if (sala !== room) return release(stream);
  room.stream = stream;
  if (!stream) aviso('Sem microfone: você entra só para ouvir.');
  aplicarMicrofone();
  for (const { sub } of room.participantes) if (sub !== room.eu) void lineTo(room, sub);
  changed();
}

/** What others hear is what the room allows. */
function aplicarMicrofone() {
  for (const track of sala?.stream?.getAudioTracks() ?? []) track.enabled = !!sala && !!mine(sala)?.falando;
}

/** The connection to somebody in the room, made on first need. Of any two, the one with the smaller `sub` offers. */
function lineTo(room: Sala, sub: string) {
  const line = room.lines.get(sub) ?? connect(room, sub);
  room.lines.set(sub, line);
  return line;
}

async function connect(room: Sala, alvo: string) {
  const [microphone] = await Promise.all([room.microphone, carregarIce()]);
  const send: ConstructorParameters<typeof Connection>[0]['send'] = async (acao, dados) =>
    !(await post({ tipo: 'sala', grupo: room.grupo, acao, alvo, dados })).unreachable;
  const line = new Connection({ peer: alvo, microphone, offers: room.eu < alvo, send });
  if (sala !== room || !room.lines.has(alvo)) line.close();
  else if (room.eu < alvo) await line.offer();
  return line;
}

function hangUp(room: Sala, sub: string) {
  void room.lines.get(sub)?.then((line) => line.close());
  room.lines.delete(sub);
}

/** Leaves the room on this page alone. */
function drop() {
  const room = sala;
  sala = null;
  if (!room) return;
  for (const sub of room.lines.keys()) hangUp(room, sub);
  release(room.stream);
  room.done();
  changed();
}

export async function sairSala() {
  const grupo = sala?.grupo;
  drop();
  if (grupo) await post({ tipo: 'sala', grupo, acao: 'sair' });
}

/** Does something in the room, such as asking for the floor. */
export async function acaoSala(acao: SinalSala['acao'], extra: Partial<SinalSala> = {}) {
  const room = sala;
  if (!room) return;
  const reply = await post<EstadoSala>({ tipo: 'sala', grupo: room.grupo, acao, ...extra });
  if (!reply.ok) aviso(reply.error ?? '');
  else if (sala === room && reply.participantes) take(room, reply as EstadoSala);
}

/** The room as the server knows it now. */
function take(room: Sala, { participantes, limite, versao }: EstadoSala) {
  if (versao < room.versao) return; // it was on its way for too long
  Object.assign(room, { participantes, limite, versao });
  // Put out, or gone on to another device.
  if (mine(room)?.entrouEm !== room.entrouEm) {
    drop();
    return aviso('Você saiu da sala de voz.');
  }
  aplicarMicrofone();
  changed();
}

export async function handleRoomEvent(event: EventoSala) {
  await entering;
  const room = sala;
  if (!room || event.sala !== room.grupo) return;
  const { tipo, de } = event;
  if ('estado' in event) {
    if (tipo === 'saiu') hangUp(room, de);
    take(room, event.estado);
    if (tipo === 'entrou' && sala && de !== room.eu) void lineTo(room, de);
    return;
  }
  if (!room.participantes.some(({ sub }) => sub === de)) return; // has left meanwhile
  const line = await lineTo(room, de);
  if (tipo === 'oferta') await line.answer(event.dados);
  else if (tipo === 'resposta') await line.accept(event.dados);
  else await line.addWay(event.dados);
}

// Whoever closes the page has left.
addEventListener('pagehide', () => void sairSala());
