import { and, eq, sql } from 'drizzle-orm';
import type { Context } from 'hono';
import type { EventoRadio } from '../../client/radio/records';
import { blockedSubs, holds, mayDealWith } from '../accounts/blocks';
import { type Account, accounts, sessions } from '../accounts/schema';
import { db } from '../core/db';
import { settings } from '../core/settings';
import { createChannel } from '../realtime/events';
import { countRadioBy } from '../realtime/presence';
import { isOpenTo } from './channels';

/** A channel's state is read when it is delivered: the event only says that there is a new one, and whether the list of listeners is. */
type QueuedEvent = Exclude<EventoRadio, { tipo: 'estado' }> | { tipo: 'estado'; canal: string; lista: boolean };

const { emitEvent, poll } = createChannel<QueuedEvent>();

/** Somebody in a channel, on one device: a device is in one channel at a time. */
export interface Listener {
  /** The session on that device. Its events go there. */
  session: number;
  sub: string;
  name: string;
  picture: string | null;
  /** Names this end of a connection to the speaker: the account's id, or more for an account that listens on a second device. */
  peer: string;
  channel: LiveChannel;
  seenAt: number;
  /** When they were last sent the list of listeners. */
  listedAt: number;
}

/** A channel with somebody in it. Lost with the process: pages enter again by themselves. */
interface LiveChannel {
  key: string;
  /** In the order of entering. */
  listeners: Set<Listener>;
  /** Who they are. Somebody may listen on two devices. */
  subs: Set<string>;
  speaker: Listener | undefined;
  speaksSince: number;
  /** Who waits for the floor, and who may take it now while nobody speaks. */
  queue: Listener[];
  called: Listener | undefined;
  calledUntil: number;
  /** The listeners who may not hear the speaker. */
  separated: string;
  /** When somebody last came or went. */
  changedAt: number;
}

const liveChannels = new Map<string, LiveChannel>();
const listenersBySession = new Map<number, Listener>();

/** A page that speaks asks for events every second or so: one that stopped is gone, and frees the channel. */
const SPEAKER_TIMEOUT_MS = Math.min(6000, settings.radioIdleMs);
/** The page closes the microphone by itself at the limit. */
const TURN_GRACE_MS = 1000;

export const findLive = (key: string): LiveChannel | undefined => liveChannels.get(key);
/** The keys of the channels with somebody in them. */
export const occupiedChannels = () => [...liveChannels.keys()];

export const findListener = (session: number): Listener | undefined => listenersBySession.get(session);

countRadioBy((hidden) => new Set([...listenersBySession.values()].flatMap(({ sub }) => (hidden.has(sub) ? [] : sub))).size);

export const pollEvents = (session: number, since: number | undefined, waiting: { waitMs: number; c: Context }) =>
  poll(String(session), since, waiting);

const emit = ({ session }: Listener, event: QueuedEvent, sender?: string) => emitEvent(String(session), event, sender);

/** Everybody in the channel learns at once who speaks, who waits and who may not speak. */
export function announceState({ key, listeners }: LiveChannel) {
  for (const listener of listeners) emit(listener, { tipo: 'estado', canal: key, lista: false });
}

/** Each list names everybody in the channel, so who came and who went is told together. */
const LIST_PAUSE_MS = 3000;
/** A large channel hears of them little by little: a thousand lists of a thousand names would stop the server for seconds. */
const MAX_NAMES_PER_RUN = 10_000;

/** The speaker's page learns at once who has gone, and closes the connection to them. */
function changeList(channel: LiveChannel) {
  const { speaker, key } = channel;
  channel.changedAt = Date.now();
  channel.subs = new Set([...channel.listeners].map(({ sub }) => sub));
  if (speaker) emit(speaker, { tipo: 'estado', canal: key, lista: true });
}

/** A job: sends the list to those who have waited longest for a newer one. */
export function announceLists() {
  const now = Date.now();
  const due = [...listenersBySession.values()].filter(
    ({ listedAt, channel }) => listedAt <= channel.changedAt && now > listedAt + LIST_PAUSE_MS,
  );
  let names = 0;
  for (const listener of due.sort((one, other) => one.listedAt - other.listedAt)) {
    if (names > MAX_NAMES_PER_RUN) return;
    names += listener.channel.listeners.size;
    listener.listedAt = now;
    emit(listener, { tipo: 'estado', canal: listener.channel.key, lista: true });
  }
}

/* ---- Entering and leaving ---- */

export function enterChannel(session: number, { id: sub, name, picture }: Account, key: string): Listener {
  const before = findListener(session);
  if (before?.channel.key === key) return Object.assign(before, { name, picture, seenAt: Date.now() }); // a page that was cut off is back
  if (before) leaveChannel(before);
  const channel = liveChannels.get(key) ?? createLiveChannel(key);
  const isFirstDevice = !channel.subs.has(sub);
  const now = Date.now();
  const peer = isFirstDevice ? sub : `${sub}/${session}`;
  const listener: Listener = { session, sub, name, picture, peer, channel, seenAt: now, listedAt: now };
  channel.listeners.add(listener);
  listenersBySession.set(session, listener);
  changeList(channel);
  return listener;
}

function createLiveChannel(key: string) {
  const none = { speaker: undefined, speaksSince: 0, queue: [], called: undefined, calledUntil: 0, separated: '' };
  const channel: LiveChannel = { key, listeners: new Set(), subs: new Set(), changedAt: 0, ...none };
  liveChannels.set(key, channel);
  return channel;
}

export function leaveChannel(listener: Listener) {
  const { channel, session } = listener;
  channel.listeners.delete(listener);
  listenersBySession.delete(session);
  if (!channel.listeners.size) liveChannels.delete(channel.key);
  leaveQueue(listener);
  releaseFloor(listener);
  changeList(channel);
}

/* ---- The floor: one person speaks, the others wait in line ---- */

/** Gives the floor, or else a place in the queue, from 1. */
export function requestFloor(listener: Listener): number | undefined {
  const { channel } = listener;
  const { speaker, called, queue } = channel;
  if (speaker === listener) return undefined;
  if (!speaker && (!called || called.sub === listener.sub)) {
    Object.assign(channel, { speaksSince: Date.now(), called: undefined });
    setSpeaker(channel, listener);
    announceState(channel);
    return undefined;
  }
  const place = queue.findIndex(({ sub }) => sub === listener.sub) + 1;
  if (place) return place;
  queue.push(listener);
  announceState(channel);
  return queue.length;
}

/** Everybody is told of a new speaker, so only what changes after that needs telling again. */
function setSpeaker(channel: LiveChannel, speaker: Listener | undefined) {
  channel.speaker = speaker;
  channel.separated = listSeparated(channel);
}

function listSeparated({ speaker, listeners }: LiveChannel) {
  const hidden = blockedSubs(speaker?.sub ?? '');
  return [...listeners].flatMap(({ sub }) => (hidden.has(sub) ? [sub] : [])).join();
}

/** Does nothing for somebody who does not speak. */
export function releaseFloor({ channel, session }: Listener) {
  if (channel.speaker?.session !== session) return;
  setSpeaker(channel, undefined);
  callNext(channel);
}

/** Whoever does not take the floor in time loses the place. */
function callNext(channel: LiveChannel) {
  Object.assign(channel, { called: channel.queue.shift(), calledUntil: Date.now() + settings.radioCallMs });
  announceState(channel);
}

function leaveQueue({ channel, session }: Listener) {
  const others = channel.queue.filter((waiting) => waiting.session !== session);
  if (others.length < channel.queue.length) {
    channel.queue = others;
    announceState(channel);
  }
  if (channel.called?.session === session) callNext(channel);
}

/** A moderator ends somebody's turn. */
export function interrupt(channel: LiveChannel, sub: string) {
  const { speaker, key } = channel;
  if (speaker?.sub !== sub) return;
  emit(speaker, { tipo: 'derrubado', canal: key });
  releaseFloor(speaker);
}

/** The same, with their place in the queue: from now on they only listen. */
export function silence(channel: LiveChannel, sub: string) {
  interrupt(channel, sub);
  for (const listener of channel.listeners) if (listener.sub === sub) leaveQueue(listener);
  announceState(channel);
}

export function expel(channel: LiveChannel, sub: string) {
  for (const listener of [...channel.listeners].filter((one) => one.sub === sub)) {
    emit(listener, { tipo: 'expulso', canal: channel.key });
    leaveChannel(listener);
  }
}

/* ---- Connections ---- */

type RelayedEvent = Extract<EventoRadio, { de: string }>;

/** Passes on what two browsers need to connect. One of them is the speaker's: nobody else sends sound, and nobody blocked hears it. */
export function relay(from: Listener, target: string, tipo: RelayedEvent['tipo'], dados: RelayedEvent['dados']) {
  const { speaker, listeners, key } = from.channel;
  const to = speaker === from ? [...listeners].find(({ peer }) => peer === target) : speaker?.sub === target ? speaker : undefined;
  if (!to || !speaker || to.sub === from.sub) return;
  const listener = speaker === from ? to : from;
  if (!holds(mayDealWith(listener.sub, speaker.sub))) return;
  emit(to, { tipo, canal: key, de: speaker === from ? from.sub : from.peer, dados }, from.sub);
}

/* ---- Jobs ---- */

/** A job: ends what has lasted too long, and the turns of speakers who have vanished. */
export function settleFloors() {
  const now = Date.now();
  for (const channel of liveChannels.values()) {
    const { speaker, called, key } = channel;
    if (speaker && now > channel.speaksSince + settings.radioTurnMs + TURN_GRACE_MS) {
      emit(speaker, { tipo: 'tempo', canal: key, para: speaker.sub });
      releaseFloor(speaker);
    } else if (speaker && now > speaker.seenAt + SPEAKER_TIMEOUT_MS) releaseFloor(speaker);
    else if (called && now > channel.calledUntil) callNext(channel);
  }
}

const listSessionsInUse = () =>
  db
    .select({ id: sessions.id })
    .from(sql`json_each(${JSON.stringify([...listenersBySession.keys()])}) as listening`)
    .innerJoin(sessions, and(eq(sessions.id, sql`listening.value`), eq(sessions.current, true)))
    .innerJoin(accounts, and(eq(accounts.id, sessions.account_sub), eq(accounts.blocked, false)))
    .all();

/**
 * A job: removes who has signed out, was suspended, no longer belongs in the channel or has not asked for events for long.
 * Sound goes from browser to browser: the new state tells the speaker's page to close their connection. So it does after a
 * block between a speaker and a listener.
 */
export function dropAbsentListeners() {
  if (!listenersBySession.size) return;
  const inUse = new Set(listSessionsInUse().map(({ id }) => id));
  for (const listener of listenersBySession.values()) {
    const { session, sub, channel, seenAt } = listener;
    if (!inUse.has(session) || Date.now() > seenAt + settings.radioIdleMs || !isOpenTo(channel.key, sub)) leaveChannel(listener);
  }
  for (const channel of liveChannels.values()) {
    const separated = listSeparated(channel);
    if (separated === channel.separated) continue;
    channel.separated = separated;
    announceState(channel);
    changeList(channel);
  }
}
