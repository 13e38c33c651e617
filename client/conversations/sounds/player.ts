/** Every sound is a file of its name in "/sons/"; tools/sounds.ts writes them. */
const NOMES = ['toque', 'chamando', 'atendeu', 'desligou', 'trazi-servico'] as const;
type Nome = (typeof NOMES)[number];

interface Play {
  loop?: boolean;
  /** From 0 to 1. */
  volume: number;
}

/** Somebody calls, until it is answered or refused. */
export const toque = () => play('toque', { loop: true, volume: 0.85 });
export const pararToque = () => stop('toque');
/** It rings at the other side. */
export const chamando = () => play('chamando', { loop: true, volume: 0.45 });
export const pararChamando = () => stop('chamando');
export const atendeu = () => play('atendeu', { volume: 0.6 });
export const desligou = () => play('desligou', { volume: 0.6 });
/** There is a new ride, delivery or order. */
export const servico = () => play('trazi-servico', { volume: 0.78 });
export const pararServico = () => stop('trazi-servico');

export function pararTudo() {
  refused.clear();
  for (const name of [...playing.keys()]) stop(name);
}

/** Loads everything at a tap, so that the first call rings at once. */
export function preparar() {
  void openContext()?.resume();
  for (const name of NOMES) void load(name);
}

/** What ends the sound that plays, or is about to, under each name. */
const playing = new Map<Nome, () => void>();
/** Sounds that the browser did not allow yet: it wants a tap or a key first. */
const refused = new Map<Nome, Play>();
const buffers = new Map<Nome, Promise<AudioBuffer | null>>();
let context: AudioContext | undefined;

function openContext() {
  try {
    context ??= new AudioContext();
  } catch {
    // The device has no free output, or the browser no such thing: a plain element plays it.
  }
  return context;
}

function stop(name: Nome) {
  refused.delete(name);
  const end = playing.get(name);
  playing.delete(name);
  end?.();
}

const { vSons, build = '0' } = document.documentElement.dataset;
const addressOf = (name: Nome) => `/sons/${name}.wav?v=${vSons ?? build}`;

function load(name: Nome) {
  const buffer = buffers.get(name) ?? decode(name).catch(() => null);
  buffers.set(name, buffer);
  void buffer.then((sound) => sound || buffers.delete(name)); // the next play tries again
  return buffer;
}

async function decode(name: Nome) {
  const reply = await fetch(addressOf(name));
  return reply.ok && context ? context.decodeAudioData(await reply.arrayBuffer()) : null;
}

/** Plays a sound in place of the one with the same name. */
async function play(name: Nome, how: Play) {
  stop(name);
  const source = openContext()?.createBufferSource();
  if (!context || !source) return playElement(name, how);
  let started = false;
  // It counts as playing from now on: who stops it while it loads never hears it.
  const end = () => started && source.stop();
  playing.set(name, end);
  const buffer = await load(name);
  if (playing.get(name) !== end) return;
  if (!buffer) return playElement(name, how);
  // Without a tap before, this waits for one, and for ever.
  if (context.state === 'suspended') await Promise.race([context.resume(), new Promise((resolve) => setTimeout(resolve, 200))]);
  if (playing.get(name) !== end) return;
  if (context.state !== 'running') return waitForGesture(name, how);
  const gain = new GainNode(context, { gain: how.volume });
  Object.assign(source, { buffer, loop: how.loop ?? false, onended: () => playing.get(name) === end && playing.delete(name) });
  source.connect(gain).connect(context.destination);
  source.start();
  started = true;
}

/** A new element each time: one that has played does not always begin anew. */
async function playElement(name: Nome, how: Play) {
  const audio = Object.assign(new Audio(addressOf(name)), { loop: how.loop ?? false, volume: how.volume });
  const end = () => {
    audio.pause();
    audio.removeAttribute('src');
    audio.load(); // lets go of the file
  };
  playing.set(name, end);
  audio.onended = () => playing.get(name) === end && playing.delete(name);
  await audio.play().catch(() => playing.get(name) === end && waitForGesture(name, how));
}

let armed = false;

function waitForGesture(name: Nome, how: Play) {
  playing.delete(name);
  refused.set(name, how);
  if (armed) return;
  armed = true;
  const once = new AbortController();
  const again = () => {
    once.abort();
    armed = false;
    void context?.resume();
    const waiting = [...refused];
    refused.clear();
    for (const [waited, options] of waiting) void play(waited, options);
  };
  // A finger allows sound only when it lifts.
  for (const gesture of ['pointerup', 'keydown']) addEventListener(gesture, again, { capture: true, signal: once.signal });
}
