import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const SAMPLE_RATE_HZ = 16_000;
const A4 = 440;

/** A note by its distance from the middle A in half-tones, when it begins and how fast it fades, both in seconds. */
type Note = [tone: number, start: number, fade: number, loud?: number];

/** Each sound with its length. What rings on at the end is heard at the beginning, so that a loop has no seam. */
const sounds: Record<string, { seconds: number; notes: Note[] }> = {
  // Somebody calls: a few steps up on a marimba, the last one answered from below, then a breath.
  toque: {
    seconds: 3.2,
    notes: [
      [5, 0, 0.3],
      [9, 0.16, 0.3],
      [12, 0.32, 0.35],
      [17, 0.64, 0.5],
      [14, 0.96, 0.35],
      [12, 1.12, 0.6],
      [0, 1.12, 0.7, 0.6],
      [5, 1.44, 0.7, 0.8],
    ],
  },
  // It rings over there: two soft low notes, and a long wait.
  chamando: {
    seconds: 3,
    notes: [
      [-3, 0, 0.5],
      [4, 0, 0.5, 0.6],
      [-3, 0.4, 0.7],
      [4, 0.4, 0.7, 0.6],
    ],
  },
  atendeu: {
    seconds: 1.1,
    notes: [
      [5, 0, 0.12],
      [12, 0.11, 0.2],
    ],
  },
  desligou: {
    seconds: 1.3,
    notes: [
      [5, 0, 0.12],
      [0, 0.12, 0.22],
    ],
  },
  'trazi-servico': {
    seconds: 1.9,
    notes: [
      [7, 0, 0.15],
      [11, 0.1, 0.15],
      [14, 0.2, 0.3],
      [19, 0.45, 0.25],
    ],
  },
};

/** Writes the sounds of calls and panels into a folder. They are sums of sines, so nobody has to own a recording. */
export function makeSounds(folder: string) {
  mkdirSync(folder, { recursive: true });
  for (const [name, { seconds, notes }] of Object.entries(sounds)) {
    const [file, content] = [join(folder, `${name}.wav`), wav(play(seconds, notes))];
    if (!existsSync(file) || !readFileSync(file).equals(content)) writeFileSync(file, content); // a new date would have it compressed again
  }
}

function play(seconds: number, notes: Note[]) {
  const wave = new Float64Array(seconds * SAMPLE_RATE_HZ);
  for (const [tone, start, fade, loud = 1] of notes) {
    const pitch = A4 * 2 ** (tone / 12);
    for (let i = 0; i < fade * 6 * SAMPLE_RATE_HZ; i++) {
      const t = i / SAMPLE_RATE_HZ;
      const at = (Math.round(start * SAMPLE_RATE_HZ) + i) % wave.length;
      wave[at] = (wave[at] ?? 0) + loud * bar(pitch, t) * Math.min(1, t / 0.006) * Math.exp(-t / fade);
    }
  }
  const loudest = wave.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  return wave.map((value) => (value / loudest) * 0.8);
}

/** A wooden bar: its own tone, and two high ones that are gone at once. */
const bar = (pitch: number, t: number) =>
  Math.sin(2 * Math.PI * pitch * t) +
  0.25 * Math.exp(-t / 0.08) * Math.sin(2 * Math.PI * 2 * pitch * t) +
  0.12 * Math.exp(-t / 0.03) * Math.sin(2 * Math.PI * 4 * pitch * t);

/** One channel of 16 bits, of which the lowest six are empty: nobody hears them, and the file travels in a third of its size. */
function wav(wave: Float64Array) {
  const file = Buffer.alloc(44 + wave.length * 2);
  file.write('RIFF');
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(SAMPLE_RATE_HZ, 24);
  file.writeUInt32LE(SAMPLE_RATE_HZ * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(wave.length * 2, 40);
  for (const [i, value] of wave.entries()) file.writeInt16LE(Math.round(value * 511) * 64, 44 + i * 2);
  return file;
}
