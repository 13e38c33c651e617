import { readReply } from '../../shell/net/reply';
import type { DadosConexao, EventoVoz } from './records';

/** What the server is told about a call. */
interface SinalLigacao {
  tipo: 'ligacao';
  acao: 'ligar' | 'aceitar' | 'recusar' | 'cancelar' | 'encerrar' | 'oferta' | 'resposta' | 'ice';
  id?: string;
  para?: string;
  dados?: DadosConexao;
}

/** What the server is told about a voice room. */
export interface SinalSala {
  tipo: 'sala';
  grupo: number;
  acao: 'entrar' | 'sair' | 'pedir' | 'falar' | 'liberar' | 'papel' | 'limite' | 'oferta' | 'resposta' | 'ice';
  alvo?: string;
  ativo?: boolean;
  permitir?: boolean;
  papel?: 'moderador' | 'membro';
  valor?: number;
  dados?: DadosConexao;
}

/** The server's answer, or why there is none. */
export type Resposta<Fields = object> = Partial<Fields> & {
  ok: boolean;
  error?: string;
  /** The server did not refuse it: it was never reached, or could not answer. */
  unreachable?: boolean;
};

/** A line that swallows what is sent must not hold up the next try, least of all while a call connects. */
const PATIENCE = 8000;
const HURRY = 3000;

/** Tells the server something. It never fails: what went wrong stands in the answer. */
export async function post<Fields>(signal: SinalLigacao | SinalSala): Promise<Resposta<Fields>> {
  const body = JSON.stringify(signal);
  const headers = { 'Content-Type': 'application/json' };
  // Also the last words of a page that is being closed arrive.
  const request = { method: 'POST', headers, body, keepalive: true, signal: AbortSignal.timeout(PATIENCE) };
  try {
    const { status, data } = await readReply(fetch('/api/voz/sinal', request));
    if (status >= 200 && status < 300) return data ?? { ok: true };
    return failed(data?.error || `Erro ${status}`, status >= 500) as Resposta<Fields>;
  } catch (error) {
    return failed(`Rede: ${(error as Error).message}`, true) as Resposta<Fields>;
  }
}

function failed(error: string, unreachable: boolean): Resposta {
  console.error('[voz]', error);
  return { ok: false, error, unreachable };
}

/** How often news are asked for: while a call rings or connects, and otherwise. */
const QUICK = 450;
const CALM = 1400;

const signals = {
  /** The last event that was heard of; null asks for what happens from now on. */
  since: null as number | null,
  timer: 0,
  quick: false,
  asking: false,
};
let handle: (event: EventoVoz) => unknown = () => {};

/** Asks for news from now on, and hands on each event when the one before it is done. */
export function listen(listener: typeof handle) {
  if (signals.timer) return;
  handle = listener;
  signals.timer = window.setInterval(poll, signals.quick ? QUICK : CALM);
  void poll();
}

export const isListening = () => signals.timer !== 0;

function stop() {
  window.clearInterval(signals.timer);
  signals.timer = 0;
}

export function ajustarCadenciaPoll(quick: boolean) {
  if (!signals.timer || signals.quick === quick) return;
  signals.quick = quick;
  stop();
  signals.timer = window.setInterval(poll, quick ? QUICK : CALM);
}

export async function poll() {
  if (signals.asking) return;
  signals.asking = true;
  const events = await news().catch(() => []); // the next one tries again
  for (const event of events) {
    try {
      await handle(event);
    } catch (error) {
      console.warn('[voz]', error);
    }
  }
  signals.asking = false;
  if (events.length && signals.quick) void poll(); // the other side is at work, too
}

const waiting: (() => void)[] = [];

/** Resolves when the server has answered next. */
export const reachable = () => new Promise<void>((resolve) => void waiting.push(resolve));

async function news(): Promise<EventoVoz[]> {
  // While a call connects, the server answers as soon as there is something to tell. Tabs in the back don't keep it waiting:
  // a browser has only so many lines to one server.
  const query = `desde=${signals.since ?? 'agora'}${signals.quick && !document.hidden ? '&espera=1' : ''}`;
  const signal = AbortSignal.timeout(signals.quick ? HURRY : PATIENCE);
  const { status, data } = await readReply(fetch(`/api/voz/poll?${query}`, { signal }));
  if (status === 401) stop();
  if (status !== 200) return [];
  for (const goOn of waiting.splice(0)) goOn();
  if (Number.isFinite(data?.seq)) signals.since = data.seq; // before the events: none is heard twice
  return data?.eventos ?? [];
}
