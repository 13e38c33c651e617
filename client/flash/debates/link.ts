import { blockReload } from '../../shell/boot/reload-guard';
import { keepAwake } from '../../shell/device/awake';
import { type Capture, capture } from '../../shell/device/capture';
import { must } from '../../shell/dom/query';
import { poll } from '../../shell/net/poll';
import { get, post, wasAnswered } from '../../shell/request';
import { carregarIce } from '../../shell/rtc/ice';
import { createPeerLink, type LinkState, type PeerLink, type PeerSignal } from '../../shell/rtc/peer-link';
import { playRemoteAudio } from '../../shell/rtc/remote-audio';
import { SIGNAL_TIMEOUT_MS } from '../../shell/rtc/signal-words';
import { avisoRapido } from '../../shell/toast';
import type { DebateSide, SinalDebate } from '../records';
import { roomPath, sala } from './state';
import { view } from './view';

/** One connection to the other debater's page. Side A makes it; its id travels with every signal. */
interface Connection {
  id: string;
  link: PeerLink;
  state?: LinkState;
}

/** The person's stay on a side. */
interface Stay {
  side: DebateSide;
  /** What the server calls it. */
  entrada: number;
  path: string;
  lifetime: AbortController;
  camera?: Capture;
  /** While a call or another recording has the devices. */
  paused: boolean;
  connection?: Connection;
  /** Connections that a newer one has replaced: what is still said about them is ignored. */
  closedIds: Set<string>;
  /** When the other side was last told that this page is ready; 0 until it is. */
  announcedAt: number;
}

let stay: Stay | undefined;

const SIGNAL_PAUSE_MS = 50;
const RETRY_MS = 1000;
/** How long side B waits for an offer before it asks again. */
const CONNECT_TIMEOUT_MS = 6000;
const LOST_SIDE_TOAST_MS = 5000;

const LINK_STATUS: Record<LinkState, string> = {
  connected: '',
  late: 'Ainda conectando…',
  reconnecting: 'Reconectando…',
  failed: 'Reconectando…',
};

export const halfOf = (side: DebateSide) => must(side === 'A' ? '#debate-top' : '#debate-bottom', view);
const otherSide = (side: DebateSide): DebateSide => (side === 'A' ? 'B' : 'A');

function setStatus(side: DebateSide, text: string) {
  must('.status', halfOf(side)).textContent = text;
}

/* ---- Beginning and ending ---- */

/** Opens the camera and connects to whoever debates on the other side, now or later. Ends with the room. */
export async function iniciarMidiaDebate(side: DebateSide, entrada: number) {
  encerrarMidiaDebate();
  const lifetime = new AbortController();
  const { signal } = lifetime;
  const own: Stay = { side, entrada, path: roomPath(), lifetime, paused: false, closedIds: new Set(), announcedAt: 0 };
  stay = own;
  sala.debateMySide = side;
  sala.signal.addEventListener('abort', encerrarMidiaDebate, { signal });
  for (const release of [blockReload('talking'), keepAwake()]) signal.addEventListener('abort', release);

  const prepared = Promise.all([abrirCamera(own), carregarIce()]);
  iniciarSinalizacaoDebate(own, prepared);
  await prepared;
  if (!signal.aborted) announce(own);
}

/** Closes camera, microphone and connection, also a camera that is allowed later. */
export function encerrarMidiaDebate() {
  const ended = stay;
  stay = undefined;
  sala.debateMySide = undefined;
  sala.debateLocalStream = undefined;
  if (!ended) return;
  closeConnection(ended);
  ended.lifetime.abort();
  for (const video of view.querySelectorAll<HTMLVideoElement>('.debate-video')) {
    video.srcObject = null;
    video.remove();
  }
  for (const side of ['A', 'B'] as const) setStatus(side, '');
}

async function abrirCamera(own: Stay) {
  const { side, lifetime } = own;
  setStatus(side, 'Permita a câmera e o microfone para aparecer.');
  try {
    own.camera = await capture({ audio: true, video: true }, { signal: lifetime.signal, onSuspend: (suspended) => pause(own, suspended) });
    const video = videoIn(side, 'debate-local');
    video.muted = true;
    video.srcObject = own.camera.stream;
    pause(own, own.paused);
  } catch (error) {
    if (lifetime.signal.aborted) return;
    console.warn('Sem acesso à câmera/mic:', (error as Error).message);
    setStatus(side, 'Sem câmera e microfone: você acompanha, mas ninguém vê nem ouve você.');
  }
}

/** While a call has the microphone, neither hears the other. */
function pause(own: Stay, paused: boolean) {
  own.paused = paused;
  sala.debateLocalStream = paused ? undefined : own.camera?.stream;
  if (paused) sala.stopCut?.();
  setStatus(own.side, paused ? 'Em pausa enquanto você usa a câmera ou o microfone em outro lugar.' : '');
  for (const video of view.querySelectorAll<HTMLVideoElement>('.debate-remote')) video.muted = paused;
}

/** The video of a half, which stays there while the names around it are redrawn. */
function videoIn(side: DebateSide, kind: 'debate-local' | 'debate-remote') {
  const half = halfOf(side);
  const existing = half.querySelector<HTMLVideoElement>(`.${kind}`);
  if (existing) return existing;
  const video = Object.assign(document.createElement('video'), { className: `debate-video ${kind}`, autoplay: true, playsInline: true });
  video.addEventListener('resize', () => video.toggleAttribute('data-has-picture', video.videoWidth > 0)); // until then the face stands there
  half.prepend(video);
  return video;
}

/* ---- The connection ---- */

/** Side A offers, side B asks it to. Without anybody on the other side nothing needs to be said: they will begin. */
function announce(own: Stay) {
  own.announcedAt = Date.now();
  // A lost one is repeated by `followOpponent`.
  if (own.side === 'B') enviarSinalDebate(own, 'ready', {}).catch(() => {});
  else if (isOpponentListed) criarOfertaDebate(own);
}

/** Whether the room's record names somebody on the other side. It is older than the signals, so it never ends a connection that works. */
let isOpponentListed = false;

/** Takes the room's record: it replaces signals that were lost, and shows who has gone. */
export function followOpponent(isListed: boolean) {
  isOpponentListed = isListed;
  if (!stay?.announcedAt) return;
  const { connection, announcedAt, side } = stay;
  if (isListed && !connection && (side === 'A' || Date.now() > announcedAt + CONNECT_TIMEOUT_MS)) announce(stay);
  if (!isListed && connection && connection.state !== 'connected') clearOpponent(stay);
}

function clearOpponent(own: Stay) {
  closeConnection(own);
  view.querySelector('.debate-remote')?.remove();
  setStatus(otherSide(own.side), '');
}

/** Connects anew: the other page has begun, or begun again. */
function criarOfertaDebate(own: Stay, to?: string) {
  criarPeerConnectionDebate(own, crypto.randomUUID(), to)
    .link.offer()
    .catch((error) => console.warn('Erro ao criar oferta', error));
}

function closeConnection(own: Stay) {
  if (own.connection) own.closedIds.add(own.connection.id);
  own.connection?.link.close();
  own.connection = undefined;
}

function criarPeerConnectionDebate(own: Stay, id: string, to?: string): Connection {
  closeConnection(own);
  const theirSide = otherSide(own.side);
  const connection: Connection = {
    id,
    link: createPeerLink({
      stream: own.camera?.stream,
      receive: ['audio', 'video'],
      send: ({ type, data }, key) =>
        type === 'candidate'
          ? enviarSinalDebate(own, 'ice', { candidate: data, link: id }, to, key)
          : enviarSinalDebate(own, type, { ...data, link: id }, to, key),
      onTrack(stream) {
        const video = videoIn(theirSide, 'debate-remote');
        video.muted = own.paused;
        if (video.srcObject !== stream) void playRemoteAudio(video, stream);
      },
      onState(state) {
        connection.state = state;
        if (own.connection !== connection) return;
        // Once the debate is over, no record of the room will tell that the other has gone.
        if (state !== 'connected' && sala.debateAtual?.status === 'ended') clearOpponent(own);
        else setStatus(theirSide, LINK_STATUS[state]);
      },
    }),
  };
  own.connection = connection;
  return connection;
}

/* ---- Signals ---- */

const enviarSinalDebate = ({ path, entrada }: Stay, type: SinalDebate['type'], payload: object, to: string | null = null, key?: string) =>
  post(`${path}/signal?entrada=${entrada}`, { type, payload, to }, { key, timeoutMs: SIGNAL_TIMEOUT_MS });

/** Asks for signals from now on, which also keeps the side. They are handled in order, once the camera request has settled. */
function iniciarSinalizacaoDebate(own: Stay, prepared: Promise<unknown>) {
  const { path, entrada, lifetime } = own;
  const { signal } = lifetime;
  let since = 0;
  let pauseMs = SIGNAL_PAUSE_MS;
  let handled = prepared;
  async function readSignals() {
    try {
      const { signals } = await get<{ signals: SinalDebate[] }>(`${path}/signals?since=${since}&entrada=${entrada}`, { signal });
      pauseMs = SIGNAL_PAUSE_MS;
      for (const one of signals) {
        since = one.id;
        handled = handled
          .then(() => processarSinalDebate(own, one))
          .catch((error) => console.warn('Erro processando sinal', one.type, error));
      }
    } catch (error) {
      pauseMs = RETRY_MS;
      if (signal.aborted || !wasAnswered(error)) return;
      encerrarMidiaDebate();
      avisoRapido(error.message, LOST_SIDE_TOAST_MS);
    }
  }
  poll(readSignals, { everyMs: () => pauseMs, signal, whileHidden: true });
}

const SIGNAL_TYPES = { offer: 'offer', answer: 'answer', ice: 'candidate' } as const;

async function processarSinalDebate(own: Stay, { type, payload, from }: SinalDebate) {
  if (own.lifetime.signal.aborted) return;
  if (type === 'ready') return void (own.side === 'A' && criarOfertaDebate(own, from));
  const { link: id, candidate, ...description } = JSON.parse(payload);
  if (id !== own.connection?.id) {
    if (own.side === 'A' || own.closedIds.has(id)) return;
    criarPeerConnectionDebate(own, id, from);
  }
  await own.connection?.link.receive({ type: SIGNAL_TYPES[type], data: candidate ?? description } as PeerSignal);
}
