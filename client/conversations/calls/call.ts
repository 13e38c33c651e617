import { blockReload } from '../../shell/boot/reload-guard';
import { keepAwake } from '../../shell/device/awake';
import { api, RequestFailure } from '../../shell/request';
import { state } from '../../shell/state';
import { aviso } from './aviso';
import { Connection, carregarIce } from './connection';
import { midiaComPrazo, release } from './microphone';
import { type Botao, contarTempo, drawButtons, esconderOverlay, mostrarOverlay } from './overlay';
import type { ChamadaVoz, EventoChamada } from './records';
import { ajustarCadenciaPoll, poll, post } from './signals';
import { som } from './sounds';

/** A call with one person, from the first ring to the end. There is at most one on a page. */
interface Ligacao {
  id: string;
  peerSub: string;
  peerNome: string;
  peerPicture: string | null;
  /** It rings there, it rings here, or it was answered. */
  fase: 'chamando' | 'recebendo' | 'ativa';
  /** Whether the server took this page's answer. Only the page that was tapped has one, and only it may talk. */
  atendida?: Promise<boolean>;
  stream: MediaStream | null;
  connection?: Connection;
  /** What lets the page start afresh and the screen go dark again. */
  holds: (() => void)[];
}

let ligacao: Ligacao | null = null;

type Quem = Pick<Ligacao, 'id' | 'peerSub' | 'peerNome' | 'peerPicture' | 'fase'>;

function begin(who: Quem) {
  ligacao = { ...who, stream: null, holds: [blockReload('talking'), keepAwake()] };
  ajustarCadenciaPoll(true);
  return ligacao;
}

/** Ends the call on this page alone: nothing is told, and nothing sounds. */
function drop() {
  const ended = ligacao;
  ligacao = null;
  ended?.connection?.close();
  release(ended?.stream);
  for (const free of ended?.holds ?? []) free();
  ajustarCadenciaPoll(false);
}

function silence() {
  som('pararTudo');
  window.VoraleNativeBridge?.stopRingtone?.();
}

/* ---- Placing a call ---- */

let placing = false;

export async function ligar(para: string, nome?: string | null, picture?: string | null) {
  if (!para) return aviso('Destino inválido.');
  if (placing) return; // a second tap
  placing = true;
  await place(para, nome, picture).finally(() => (placing = false));
}

async function place(para: string, nome?: string | null, picture: string | null = null) {
  if (await isBusy()) return aviso('Você já está em uma chamada.');
  const { ok, chamada, error } = await post<{ chamada: string }>({ tipo: 'ligacao', acao: 'ligar', para });
  if (!ok || !chamada) {
    aviso(error || 'Falha ao iniciar a chamada.');
    return void poll(); // the other one may be calling at this moment
  }
  // Somebody has called meanwhile: that one rings.
  if (ligacao) return void post({ tipo: 'ligacao', acao: 'cancelar', id: chamada });
  const call = begin({ id: chamada, peerSub: para, peerNome: nome || 'Contato', peerPicture: picture, fase: 'chamando' });
  som('chamando');
  const cancel: Botao = { texto: 'Cancelar', icone: 'phone', estilo: 'recusar', acao: () => encerrar('cancelar') };
  show(call, nome || 'Chamando…', 'Chamando…', [cancel], true);
}

/** Whether the page has a call that goes on. One that is long over makes room. */
async function isBusy() {
  const call = ligacao;
  if (!call) return false;
  if (!(await isOver(call.id))) return true;
  if (ligacao === call) close();
  return !!ligacao;
}

/** A bad line says nothing about a call: only the server's own word ends it. */
async function isOver(id: string) {
  try {
    const { chamada } = await about(id);
    return chamada?.estado !== 'chamando' && chamada?.estado !== 'ativa';
  } catch (error) {
    return error instanceof RequestFailure && error.status === 404;
  }
}

const about = (id: string) => api<{ chamada?: ChamadaVoz }>(`/api/voz/chamada?id=${encodeURIComponent(id)}`);
const askAbout = async (id: string) => (await about(id).catch(() => null))?.chamada;

const show = ({ peerNome: nome, peerPicture: picture }: Ligacao, titulo: string, sub: string, botoes: Botao[], pulsando = false) =>
  mostrarOverlay({ titulo, sub, botoes, nome, picture, pulsando });

/* ---- Being called ---- */

/** What a push or the server says of somebody who calls. */
export interface Aviso {
  chamada: number | string;
  de: string;
  nome: string;
  picture?: string | null;
}

export async function aoReceberPush({ chamada, de, nome, picture }: Aviso) {
  const id = String(chamada ?? '');
  if (!id || ligacao?.id === id || (await isBusy())) return; // who is in a call hears nothing of another
  if ((await askAbout(id))?.estado !== 'chamando' || ligacao) return; // a push and the server's own word may arrive together
  ring({ id, peerSub: de, peerNome: nome || 'Alguém', peerPicture: picture || null, fase: 'recebendo' });
}

function ring(who: Quem) {
  const call = begin(who);
  som('toque');
  const buttons: Botao[] = [
    { texto: 'Atender', icone: 'phone', estilo: 'atender', acao: () => atender(call) },
    { texto: 'Recusar', icone: 'phone', estilo: 'recusar', acao: () => encerrar('recusar') },
  ];
  show(call, call.peerNome, 'Ligação de voz chegando…', buttons, true);
}

async function atender(call: Ligacao) {
  if (ligacao !== call || call.atendida) return;
  let accepted = (_ok: boolean) => {};
  call.atendida = new Promise((resolve) => (accepted = resolve));
  silence();
  // Sound first: the caller's offer may be here before the server's answer.
  if (!(await openSound(call, false))) return accepted(false);
  const { ok, error } = await post({ tipo: 'ligacao', acao: 'aceitar', id: call.id });
  accepted(ok);
  if (ligacao !== call) return;
  if (!ok) {
    close();
    return aviso(error ?? '');
  }
  call.fase = 'ativa';
  som('atendeu');
  countTime(call, 'Sem acesso ao microfone — você vai ouvir, mas não falar.');
}

/** Opens the microphone and makes the connection. False when the call has ended meanwhile. */
async function openSound(call: Ligacao, offers: boolean) {
  show(call, call.peerNome, 'Conectando chamada…', activeButtons(call));
  const [stream] = await Promise.all([midiaComPrazo(), carregarIce()]);
  if (ligacao !== call) {
    release(stream);
    return false;
  }
  call.stream = stream;
  // Taken away by another app, or given back: the sign has to tell.
  for (const track of stream?.getTracks() ?? []) track.onmute = track.onunmute = track.onended = redrawButtons;
  let trying = false;
  call.connection = new Connection({
    peer: call.peerSub,
    microphone: stream,
    offers,
    send: async (acao, dados) => !(await post({ tipo: 'ligacao', acao, id: call.id, dados })).unreachable,
    onChange(how) {
      ajustarCadenciaPoll(how !== 'connected');
      if (how === 'connected' && trying) aviso(''); // it has worked
      trying = how === 'trying';
      if (trying) aviso('Falha na conexão de áudio (ICE). Tentando novamente…');
      if (how === 'failed') aviso('A conexão de áudio caiu. Tente entrar de novo.');
    },
  });
  return true;
}

function countTime(call: Ligacao, withoutMicrophone: string) {
  show(call, call.peerNome, 'Conectando áudio…', activeButtons(call));
  contarTempo();
  if (!call.stream) aviso(withoutMicrophone);
}

const isHeard = ({ stream }: Ligacao) =>
  !!stream?.getAudioTracks().some(({ enabled, muted, readyState }) => enabled && !muted && readyState === 'live');

const activeButtons = (call: Ligacao): Botao[] => {
  const heard = isHeard(call);
  const sound = heard ? { texto: 'Silenciar', icone: 'mic' } : { texto: 'Sem som', icone: 'mic-off' };
  return [
    { ...sound, estilo: 'discreto', id: 'voz-btn-mudo', pressed: !heard, acao: alternarMudo },
    { texto: 'Desligar', icone: 'phone', estilo: 'recusar', acao: () => encerrar('encerrar') },
  ];
};

const redrawButtons = () => ligacao?.stream && drawButtons(activeButtons(ligacao));

function alternarMudo() {
  const tracks = ligacao?.stream?.getAudioTracks().filter(({ readyState }) => readyState === 'live') ?? [];
  if (!tracks.length) return aviso('Microfone indisponível.');
  for (const track of tracks) track.enabled = !track.enabled;
  redrawButtons();
}

/* ---- What the server tells of this call ---- */

export async function handleCallEvent(event: EventoChamada) {
  if (event.tipo === 'chamada') return aoReceberPush(event);
  const call = ligacao;
  if (event.chamada !== call?.id) return;
  switch (event.tipo) {
    case 'aceita':
      call.fase = 'ativa';
      som('pararChamando');
      som('atendeu');
      if (!(await openSound(call, true))) return;
      call.connection?.offer().catch(() => aviso('Não deu para iniciar o áudio.'));
      return countTime(call, 'Sem microfone: você vai ouvir, mas não falar.');
    case 'atendida':
      return call.atendida || close(); // on another device
    case 'oferta':
      return (await call.atendida) && call.connection?.answer(event.dados);
    case 'resposta':
      return call.connection?.accept(event.dados);
    case 'ice':
      return call.connection?.addWay(event.dados);
    default:
      return over(call, event.tipo);
  }
}

/** The other side, or the time, has ended it. */
function over(call: Ligacao, how: 'recusada' | 'perdida' | 'encerrada') {
  const enviada = call.fase === 'chamando';
  const recebida = call.fase === 'recebendo';
  const tipo = how === 'encerrada' && enviada ? 'perdida' : how;
  const { id, peerSub, peerNome, peerPicture } = call;
  close();
  som('desligou');
  tellPage({ id, tipo, enviada, recebida, peerSub, peerNome, peerPicture });
  if (tipo === 'encerrada') return aviso('Chamada encerrada.');
  const sub =
    tipo === 'recusada'
      ? `${peerNome} recusou sua ligação agora.`
      : recebida
        ? `Você perdeu uma chamada de voz de ${peerNome}.`
        : `${peerNome} não atendeu sua ligação.`;
  const seen = () => api('/api/voz/pendentes/visto', { method: 'POST', body: JSON.stringify({ id }) }).catch(() => {});
  showCard(tipo === 'recusada', sub, { peerSub, peerNome, peerPicture }, recebida ? 'Ligar de volta' : 'Ligar novamente', seen);
}

/** Says that a call came to nothing. */
function showCard(
  refused: boolean,
  sub: string,
  { peerSub, peerNome, peerPicture }: Pick<Quem, 'peerSub' | 'peerNome' | 'peerPicture'>,
  again: string,
  seen = () => {},
) {
  const leave = (next = () => {}) => {
    seen();
    esconderOverlay();
    next();
  };
  const call: Botao = { texto: again, icone: 'phone', estilo: 'atender', acao: () => leave(() => ligar(peerSub, peerNome, peerPicture)) };
  mostrarOverlay({
    titulo: refused ? 'Chamada recusada' : 'Chamada não atendida',
    sub,
    botoes: [...(peerSub ? [call] : []), { texto: 'Fechar', icone: 'x', estilo: 'discreto', acao: leave }],
    nome: peerNome,
    picture: peerPicture,
    alerta: true,
  });
}

/* ---- Ending it here ---- */

const tellPage = (detail: object) => dispatchEvent(new CustomEvent('vorale:chamada-fim', { detail }));

/** Ends the call without a word to anybody. */
function close() {
  drop();
  esconderOverlay();
  silence();
}

export async function encerrar(acao: 'cancelar' | 'recusar' | 'encerrar' = 'encerrar') {
  const call = ligacao;
  close();
  if (!call) return;
  if (call.fase === 'ativa') som('desligou');
  const { id, peerSub, peerNome } = call;
  await post({ tipo: 'ligacao', acao, id });
  tellPage({ id, tipo: acao, peerSub, peerNome }); // now the server's lists know of it
}

/** The call was answered or ended elsewhere; without an id, whatever call there is. */
export function encerrarPorPush(id?: number | string) {
  if (ligacao && (!id || ligacao.id === String(id))) close();
}

export async function recusarPorId(id: number | string) {
  if (!id) return;
  if (ligacao?.id === String(id)) close();
  await post({ tipo: 'ligacao', acao: 'recusar', id: String(id) });
}

/* ---- Calls that a notice leads to ---- */

const who = ({ id, de, para, nome, picture }: ChamadaVoz): Quem => ({
  id,
  peerSub: de === state.user?.sub ? para : de,
  peerNome: nome || 'Alguém',
  peerPicture: picture,
  fase: 'recebendo',
});

/** Somebody has tapped "Atender" on a notice. */
export async function atenderPorId(id: number | string) {
  if (!id) return;
  const call = ligacao ? null : await askAbout(String(id));
  if (!ligacao && !call) return aviso('Essa chamada já terminou.');
  const current = ligacao ?? begin(who(call as ChamadaVoz));
  if (current.id !== String(id)) return aviso('Você já está em uma chamada.');
  if (current.fase === 'recebendo') await atender(current);
}

/** Somebody has tapped a call's notice. */
export async function mostrarChamadaPorId(id: number | string) {
  if (!id || ligacao?.id === String(id)) return;
  if (ligacao) return aviso('Você já está em uma chamada.');
  const call = await askAbout(String(id));
  if (ligacao) return;
  if (call?.estado === 'chamando') return ring(who(call));
  if (call && call.estado !== 'recusada' && call.estado !== 'perdida') return aviso('Essa chamada já terminou.');
  const name = call?.nome || 'Contato';
  const refused = call?.estado === 'recusada';
  const sub = refused
    ? `A chamada com ${name} foi recusada.`
    : call
      ? `Você perdeu a chamada de ${name}.`
      : 'Essa chamada não foi atendida e já encerrou.';
  showCard(refused, sub, call ? who(call) : { peerSub: '', peerNome: name, peerPicture: null }, 'Ligar de volta');
}

// Whoever closes the page has hung up: the other side need not wait for it.
addEventListener('pagehide', () => {
  if (ligacao && ligacao.fase !== 'recebendo') void post({ tipo: 'ligacao', acao: 'encerrar', id: ligacao.id });
});
