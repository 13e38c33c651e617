import type { EventoVoz } from '../../../client/conversations/records';
import { settings } from '../../core/settings';
import { createChannel } from '../../realtime/events';
import { createHeartbeats } from '../../realtime/heartbeats';

/** The events of calls and voice rooms, by account. */
export const voiceChannel = createChannel<EventoVoz>();

/** The steps by which two browsers set up their connection; the server only passes them on. */
export const RELAYED_STEPS = ['oferta', 'resposta', 'ice'] as const;
export type RelayedStep = (typeof RELAYED_STEPS)[number];

/**
 * A page names the call (by its id) and the voice room (by its group's id) that it holds in each poll. That the account
 * polls at all says nothing: another tab does so, too, and so does a page whose hang-up was lost.
 */
const holders = createHeartbeats(settings.callTimeoutMs);

export const markHeld = (sub: string, callOrRoom: string | number) => holders.beat(`${sub} ${callOrRoom}`);

/** Whether a page of the account has named it within the time given. After a restart, pages get that long to do so again. */
export const isHeld = (sub: string, callOrRoom: string | number, withinMs = settings.callTimeoutMs) =>
  holders.isAlive(`${sub} ${callOrRoom}`, withinMs) || process.uptime() * 1000 < withinMs;
