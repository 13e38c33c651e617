import { get, post as postJson, RequestFailure } from '../../shell/request';
import type { SalaRadio, SinalRadio, VezNoAr } from '../records';

export interface Refused {
  ok: false;
  error: string;
  /** From 500 on the server did not decide: the same may succeed in a moment. */
  status: number;
}

type SignalReply<Signal extends SinalRadio> = Signal extends { acao: 'pedir' }
  ? VezNoAr
  : Signal extends { acao: 'entrar' | 'soltar' | 'moderar' }
    ? SalaRadio
    : { ok: true };

const SIGNAL_TIMEOUT_MS = 8000;

/** Sends one signal. A refusal is in the reply; only a server that was not reached rejects. */
export async function post<Signal extends SinalRadio>(signal: Signal): Promise<SignalReply<Signal> | Refused> {
  try {
    // A key of its own: pressing again is another press. With keepalive, the goodbye of a page that is being closed arrives.
    const options = { key: crypto.randomUUID(), timeoutMs: SIGNAL_TIMEOUT_MS, keepalive: true };
    const reply = await postJson<SignalReply<Signal> | null>('/api/radio/sinal', signal, options);
    return reply ?? ({ ok: true } as SignalReply<Signal>);
  } catch (failure) {
    if (failure instanceof RequestFailure) return { ok: false, error: failure.message, status: failure.status };
    throw failure;
  }
}

/** Reads from the server; null when that failed. */
export const getJSON = <T>(path: string): Promise<T | null> => get<T>(path).catch(() => null);
