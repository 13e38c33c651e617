/** Times are in seconds, and `atraso` counts from now. */
interface Burst {
  dur: number;
  pico: number;
  atraso?: number;
}

interface Tone extends Burst {
  freq: number;
  tipo?: OscillatorType;
}

/** An exponential fade never reaches 0. */
export const SILENCE = 0.0001;

/** An oscillator that sounds from `start` to `end`, with a volume for the caller to shape. */
export function startOscillator(saida: GainNode, options: OscillatorOptions, start: number, end: number) {
  const oscillator = new OscillatorNode(saida.context, options);
  const gain = new GainNode(saida.context, { gain: SILENCE });
  oscillator.connect(gain).connect(saida);
  oscillator.start(start);
  oscillator.stop(end);
  return { oscillator, volume: gain.gain };
}

/** A note that rises quickly and dies away. */
export function tom(saida: GainNode, { freq, dur, pico, atraso = 0, tipo = 'sine' }: Tone) {
  const start = saida.context.currentTime + atraso;
  const { volume } = startOscillator(saida, { type: tipo, frequency: freq }, start, start + dur + 0.05);
  volume.setValueAtTime(SILENCE, start);
  volume.exponentialRampToValueAtTime(pico, start + Math.min(0.08, dur / 3));
  volume.exponentialRampToValueAtTime(SILENCE, start + dur);
}

/** A kick of a bass drum: its pitch falls with its volume. */
export function bumbo(saida: GainNode, atraso: number) {
  const start = saida.context.currentTime + atraso;
  const { oscillator, volume } = startOscillator(saida, {}, start, start + 0.24);
  oscillator.frequency.setValueAtTime(130, start);
  oscillator.frequency.exponentialRampToValueAtTime(45, start + 0.18);
  volume.setValueAtTime(0.3, start);
  volume.exponentialRampToValueAtTime(SILENCE, start + 0.22);
}

/** A burst of noise that decays, as of hands or a drum. */
export function ruido(saida: GainNode, { dur, pico, atraso = 0 }: Burst) {
  const { context } = saida;
  const length = Math.floor(context.sampleRate * dur);
  const samples = Float32Array.from({ length }, (_, i) => (Math.random() * 2 - 1) * (1 - i / length) ** 2);
  const buffer = new AudioBuffer({ length, sampleRate: context.sampleRate });
  buffer.copyToChannel(samples, 0);
  const noise = new AudioBufferSourceNode(context, { buffer });
  const band = new BiquadFilterNode(context, { type: 'bandpass', frequency: 1400, Q: 0.7 });
  noise
    .connect(band)
    .connect(new GainNode(context, { gain: pico }))
    .connect(saida);
  noise.start(context.currentTime + atraso);
}
