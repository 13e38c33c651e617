const BASE = '/sons/';
/** Every sound is a WAV file of its name; tools/sounds.ts writes them. */
const NOMES = ['toque', 'chamando', 'atendeu', 'desligou', 'trazi-servico'] as const;
type Nome = (typeof NOMES)[number];

const RESUME_TIMEOUT_MS = 200;
const PRELOAD_DELAY_MS = 5000;

interface PlayOptions {
  loop?: boolean;
  /** From 0 to 1. */
  volume: number;
}

/** The sounds of calls and of the panels of drivers and shops. */
export const player = {
  /** The ring of an incoming call. */
  toque: () => tocar('toque', { loop: true, volume: 0.85 }),
  pararToque: () => parar('toque'),
  /** The ring-back tone of an outgoing call. */
  chamando: () => tocar('chamando', { loop: true, volume: 0.45 }),
  pararChamando: () => parar('chamando'),
  atendeu: () => tocar('atendeu', { volume: 0.6 }),
  desligou: () => tocar('desligou', { volume: 0.6 }),
  /** There is a new ride, delivery or order. */
  servico: () => tocar('trazi-servico', { volume: 0.78 }),
  pararServico: () => parar('trazi-servico'),

  /** The short rising chime of a new message. Where no sound is allowed yet there is none: a later one would be about nothing. */
  async mensagem() {
    const context = garantirCtx();
    if (!context || !(await resumeContext(context))) return;
    const now = context.currentTime;
    const tone = new OscillatorNode(context, { frequency: 650 });
    const volume = new GainNode(context, { gain: 0.12 });
    tone.frequency.setValueAtTime(650, now);
    tone.frequency.exponentialRampToValueAtTime(980, now + 0.08);
    volume.gain.setValueAtTime(0.12, now);
    volume.gain.exponentialRampToValueAtTime(0.001, now + 0.15);
    tone.connect(volume).connect(context.destination);
    tone.start();
    tone.stop(now + 0.15);
  },

  pararTudo() {
    pendentes.clear();
    for (const name of [...ativos.keys()]) parar(name);
  },

  /**
   * Allows sound at a tap, and loads everything a moment later, so that the first call rings at once: what was tapped wants
   * the line first.
   */
  preparar() {
    void garantirCtx()?.resume();
    window.setTimeout(async () => {
      for (const name of NOMES) await carregarBuffer(name);
    }, PRELOAD_DELAY_MS);
  },
};

/** For each name, what stops the sound that is playing or still loading. */
const ativos = new Map<Nome, () => void>();
/** Sounds that the browser did not allow yet: it wants a tap or a key first. */
const pendentes = new Map<Nome, PlayOptions>();
const buffers = new Map<Nome, Promise<AudioBuffer | null>>();
let ctx: AudioContext | undefined;

function garantirCtx() {
  try {
    ctx ??= new AudioContext();
  } catch {
    // No free output, or no Web Audio: an <audio> element plays instead.
  }
  return ctx;
}

/** Whether it sounds now. Before the first tap it does not; after a phone call it is "interrupted" and has to be resumed, too. */
async function resumeContext(context: AudioContext) {
  const timeout = new Promise((resolve) => setTimeout(resolve, RESUME_TIMEOUT_MS)); // before the first gesture, `resume` never settles
  if (context.state !== 'running') await Promise.race([context.resume().catch(() => {}), timeout]);
  return context.state === 'running';
}

function parar(name: Nome) {
  pendentes.delete(name);
  const stop = ativos.get(name);
  ativos.delete(name);
  stop?.();
}

const { vSons, build = '0' } = document.documentElement.dataset;
const urlOf = (name: Nome) => `${BASE}${name}.wav?v=${vSons ?? build}`;

function carregarBuffer(name: Nome) {
  const buffer = buffers.get(name) ?? decode(name).catch(() => null);
  buffers.set(name, buffer);
  void buffer.then((sound) => sound || buffers.delete(name)); // the next play tries again
  return buffer;
}

async function decode(name: Nome) {
  const reply = await fetch(urlOf(name));
  return reply.ok && ctx ? ctx.decodeAudioData(await reply.arrayBuffer()) : null;
}

/** Plays a sound in place of the one with the same name. */
async function tocar(name: Nome, options: PlayOptions) {
  parar(name);
  const source = garantirCtx()?.createBufferSource();
  if (!ctx || !source) return tocarFallbackAudio(name, options);
  let started = false;
  // Registered before any wait, so that a sound that is stopped while it loads never starts.
  const stop = () => started && source.stop();
  ativos.set(name, stop);
  const buffer = await carregarBuffer(name);
  if (ativos.get(name) !== stop) return;
  if (!buffer) return tocarFallbackAudio(name, options);
  const isAllowed = await resumeContext(ctx);
  if (ativos.get(name) !== stop) return;
  if (!isAllowed) return armarDestravamento(name, options);
  const gain = new GainNode(ctx, { gain: options.volume });
  Object.assign(source, { buffer, loop: options.loop ?? false, onended: () => ativos.get(name) === stop && ativos.delete(name) });
  source.connect(gain).connect(ctx.destination);
  source.start();
  started = true;
}

/** A new element each time: one that has played does not always restart from the beginning. */
async function tocarFallbackAudio(name: Nome, options: PlayOptions) {
  const audio = Object.assign(new Audio(urlOf(name)), { loop: options.loop ?? false, volume: options.volume });
  const stop = () => {
    audio.pause();
    audio.removeAttribute('src');
    audio.load(); // releases the file
  };
  ativos.set(name, stop);
  audio.onended = () => ativos.get(name) === stop && ativos.delete(name);
  await audio.play().catch(() => ativos.get(name) === stop && armarDestravamento(name, options));
}

let esperandoGesto = false;

function armarDestravamento(name: Nome, options: PlayOptions) {
  ativos.delete(name);
  pendentes.set(name, options);
  if (esperandoGesto) return;
  esperandoGesto = true;
  const once = new AbortController();
  const onGesture = () => {
    once.abort();
    esperandoGesto = false;
    void ctx?.resume();
    const waiting = [...pendentes];
    pendentes.clear();
    for (const refused of waiting) void tocar(...refused);
  };
  // A finger allows sound only when it lifts.
  for (const gesture of ['pointerup', 'keydown']) addEventListener(gesture, onGesture, { capture: true, signal: once.signal });
}
