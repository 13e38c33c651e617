import { wait } from '../../shell/dom/timing';
import type { PeerSignal } from '../../shell/rtc/peer-link';
import { STEP_OF_SIGNAL } from '../../shell/rtc/signal-words';
import type { EventoRadio, SinalRadio } from '../records';
import { estado } from '../state';
import { post } from './request';

const RETRY_DELAY_MS = 1000;

/** Sends a goodbye until the server has it: otherwise the others wait for somebody who has left. Null once nobody needs it. */
export async function postUntilAnswered<Signal extends SinalRadio>(signal: Signal, isNeeded: () => boolean) {
  for (;;) {
    const reply = await post(signal).catch(() => null);
    if (reply && (reply.ok || reply.status < 500)) return reply;
    await wait(RETRY_DELAY_MS);
    if (!isNeeded()) return null;
  }
}

/* ---- Whether the server can be reached ---- */

let offline = false;
const waiting: (() => void)[] = [];

export const isOffline = () => offline;

export function setOffline(now: boolean) {
  offline = now;
  if (!now) for (const resolve of waiting.splice(0)) resolve();
}

/** Resolves at once while the server answers, otherwise when it does again. */
export const whenReachable = () => (offline ? new Promise<void>((resolve) => void waiting.push(resolve)) : Promise.resolve());

export type EventoConexao = Extract<EventoRadio, { dados: unknown }>;

/** The `send` of a peer link to somebody in the joined channel. */
export function relayTo(alvo: string) {
  const canal = estado.canal ?? '';
  return async ({ type, data }: PeerSignal) => {
    const reply = await post({ acao: STEP_OF_SIGNAL[type], canal, alvo, dados: data }).catch(() => null);
    return !!reply && (reply.ok || reply.status < 500);
  };
}
