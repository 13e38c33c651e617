import type { ResultadoLeitura } from './result';

type State = ResultadoLeitura['estado'];

/** Each result sounds different without looking: up, twice the same, low and long, one short tick. Pitch in Hz, times in seconds. */
const TONES: Record<State, [pitch: number, from: number, seconds: number][]> = {
  ok: [
    [880, 0, 0.09],
    [1320, 0.1, 0.16],
  ],
  dup: [
    [520, 0, 0.12],
    [520, 0.2, 0.12],
  ],
  off: [[190, 0, 0.5]],
  fila: [[660, 0, 0.07]],
};

const VIBRATIONS: Partial<Record<State, number | number[]>> = { ok: 60, off: [80, 60, 80] };

let audio: AudioContext | undefined;

/** Tells the result to ears and hand. */
export function signalResult(state: State) {
  navigator.vibrate?.(VIBRATIONS[state] ?? 0);
  try {
    audio ??= new AudioContext();
    void audio.resume();
    for (const [pitch, from, seconds] of TONES[state]) playTone(audio, pitch, audio.currentTime + from, seconds);
  } catch {
    // No Web Audio here; the result fills the screen all the same.
  }
}

function playTone(context: AudioContext, pitch: number, start: number, seconds: number) {
  const tone = new OscillatorNode(context, { frequency: pitch, type: 'triangle' });
  const volume = new GainNode(context, { gain: 0.5 });
  volume.gain.setValueAtTime(0.5, start + seconds - 0.02);
  volume.gain.linearRampToValueAtTime(0, start + seconds); // a tone that stops at once cracks
  tone.connect(volume).connect(context.destination);
  tone.start(start);
  tone.stop(start + seconds);
}
