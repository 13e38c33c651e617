import { serverNow } from '../../../shell/net/clock';
import { poll } from '../../../shell/net/poll';
import type { RedeemRequest } from '../records';
import { type TicketReply, tkPost } from '../ticket';
import { tkLerPayload } from './payload';
import { type LeituraPortaria, type Queue, tkNovoScanId } from './queue';
import { type RedeemReply, type ResultadoLeitura, tkResultadoDaLeitura } from './result';

/** After this long a reading counts as unanswered and waits on the device; sending it again is harmless. */
const ANSWER_TIMEOUT_MS = 10_000;
/** On a slow line a photo takes longer than that, each time anew. Nobody waits for those in the queue. */
const PHOTO_TIMEOUT_MS = 60_000;
const RETRY_MS = 5000;
/** Longer than any ticket's code. What else somebody holds up may be so long that no server takes the address. */
const MAX_CODE_LENGTH = 40;

const NOT_STORED: ResultadoLeitura = {
  estado: 'dup',
  titulo: 'Sem rede — não foi guardado',
  detalhe: 'O aparelho está sem espaço. Deixe esta página aberta até a internet voltar.',
};

interface Door extends Pick<RedeemRequest, 'doorKey' | 'staffKey'> {
  queue: Queue;
  /** Ends with the visit. */
  signal: AbortSignal;
  /** Shows how a reading ended; one from the queue does not cover the one that somebody waits for. */
  show(result: ResultadoLeitura, fromQueue?: boolean): void;
  /** Shows how many readings wait, and whether they are being sent. */
  showQueue(sending: boolean): void;
}

/** Without an answer, or with a server's failure, nobody knows whether the reading was counted. */
const isAnswered = ({ status }: TicketReply<unknown>) => status > 0 && status < 500;

/** Reads tickets and sends what could not be sent at once, in its order. */
export function startReading({ queue, doorKey, staffKey, signal, show, showQueue }: Door) {
  let busy = false;
  /** False after a reading without an answer: nobody waits for the next one then, and the queue finds out when the network is back. */
  let reachable = true;
  /** The page's link has ended. That says nothing about what was read before: it goes up once the device has a new one. */
  let isClosed = false;

  async function redeem({ code, scanId, at: scanAt, w, sig, photo }: LeituraPortaria, timeoutMs = ANSWER_TIMEOUT_MS) {
    const body: RedeemRequest = { doorKey, staffKey, scanId, scanAt, ...(w && sig && { w, sig }), ...(photo && { photo }) };
    const path = `/api/tickets/${encodeURIComponent(code.slice(0, MAX_CODE_LENGTH).toWellFormed())}/redeem`;
    const reply = await tkPost<RedeemReply>(path, body, { timeoutMs, key: scanId });
    reachable = isAnswered(reply);
    return reply;
  }

  async function enfileirar(read: LeituraPortaria) {
    const stored = await queue.add(read);
    showQueue(false);
    show(stored ? tkResultadoDaLeitura(0, {}) : NOT_STORED);
  }

  /** One reading, by camera or typed. False where there was nothing to read, or the one before is still under way. */
  async function validar(texto: string, photo: string | null) {
    const { code, w, sig } = tkLerPayload(texto);
    if (!code || busy) return false;
    busy = true;
    const read = { code, scanId: tkNovoScanId(), at: serverNow(), w: w || null, sig: (w && sig) || null, photo };
    try {
      const reply = navigator.onLine && reachable ? await redeem(read) : undefined;
      if (reply && isAnswered(reply)) show(tkResultadoDaLeitura(reply.status, reply.data));
      else await enfileirar(read);
    } finally {
      busy = false;
    }
    return true;
  }

  async function sincronizar() {
    if (!queue.reads().length || !navigator.onLine) return;
    showQueue(true);
    for (let read = queue.reads()[0]; read && !signal.aborted; read = queue.reads()[0]) {
      const reply = await redeem(read, read.photo ? PHOTO_TIMEOUT_MS : undefined);
      if (reply.status === 403 && !isClosed) show(tkResultadoDaLeitura(403, reply.data));
      isClosed = reply.status === 403;
      if (!isAnswered(reply) || isClosed || reply.status === 429) break; // it stays, and so do the later ones
      await queue.remove(read.scanId);
      show(tkResultadoDaLeitura(reply.status, reply.data), true);
      showQueue(true);
    }
    showQueue(false);
  }

  return { validar, sendQueue: poll(sincronizar, { everyMs: RETRY_MS, signal, whileHidden: true }) };
}
