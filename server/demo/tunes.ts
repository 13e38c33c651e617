const SAMPLE_RATE = 16_000;

/** Notes in their order, each as long as the beat; "-" holds the last one, "." is silence. */
const tunes = {
  baiao: {
    voice: 'accordion',
    beat: 0.17,
    notes: 'G4 - B4 D5 - D5 F5 E5 D5 - B4 G4 - - A4 B4 C5 - C5 B4 A4 - G4 F4 G4 - - - . . G4 B4 D5 - F5 - E5 D5 B4 - D5 - G4 - - -',
  },
  xote: { voice: 'accordion', beat: 0.22, notes: 'E4 G4 C5 - B4 A4 G4 - E4 G4 A4 - G4 - - . F4 A4 D5 - C5 B4 A4 - G4 B4 C5 - - -' },
  pifano: {
    voice: 'flute',
    beat: 0.16,
    notes: 'D5 E5 G5 - A5 G5 E5 G5 D5 - - . D5 E5 G5 A5 B5 - A5 G5 A5 - E5 - D5 E5 D5 B4 D5 - - - G5 A5 B5 A5 G5 E5 D5 - - -',
  },
  waltz: { voice: 'pluck', beat: 0.25, notes: 'C5 E5 G5 B4 E5 G5 A4 E5 C5 G4 E5 C5 F4 A4 C5 E4 G4 C5 D4 G4 B4 C4 G4 E5 C5 - - -' },
  lullaby: { voice: 'pluck', beat: 0.3, notes: 'G4 B4 D5 G5 D5 B4 A4 C5 E5 A5 E5 C5 G4 B4 D5 G5 - D5 F4 A4 C5 E4 G4 B4 G4 - - -' },
  drums: {
    voice: 'drum',
    beat: 0.125,
    notes:
      'E2 . . A3 . . E2 A3 E2 . A3 . C3 . A3 A3 E2 . . A3 . . E2 A3 E2 . A3 C3 . C3 A3 A3 E2 . . A3 . . E2 A3 E2 . A3 . C3 . A3 A3 E2 . . A3 . C3 E2 .',
  },
  sea: { voice: 'waves', beat: 7, notes: 'C3' },
  rain: { voice: 'drops', beat: 7, notes: 'C3' },
} satisfies Record<string, { voice: keyof typeof voices; beat: number; notes: string }>;

export type Tune = keyof typeof tunes;

// Millions of them are needed, and looking one up is much faster than computing it.
const sines = Float32Array.from({ length: 4096 }, (_, i) => Math.sin((2 * Math.PI * i) / 4096));
const wave = (turns: number) => sines[(turns * 4096) & 4095] ?? 0;
const fade = (time: number, length: number) => Math.min(1, time / 0.02, Math.max(0, length - time) / 0.06);

/** The sound of one note, `time` seconds after it began. */
const voices = {
  accordion: (pitch: number, time: number, length: number) => {
    const breath = pitch * (time + 0.0004 * wave(5.5 * time));
    return (
      fade(time, length) *
      0.16 *
      (wave(breath) + wave(2 * breath) / 2 + wave(3 * breath) / 2.4 + wave(4 * breath) / 5 + wave(1.006 * breath))
    );
  },
  flute: (pitch: number, time: number, length: number) =>
    fade(time, length) * (0.3 * wave(time * pitch + 0.02 * wave(time * 5)) + 0.05 * wave(2 * time * pitch) + 0.012 * (Math.random() - 0.5)),
  pluck: (pitch: number, time: number) =>
    0.24 * Math.exp(-3.2 * time) * (wave(time * pitch) + wave(2 * time * pitch) * Math.exp(-5 * time) * 0.6),
  drum: (pitch: number, time: number) =>
    0.6 * Math.exp(-14 * time) * wave(pitch * time * (1 + 0.5 * Math.exp(-30 * time))) + 0.2 * Math.exp(-60 * time) * (Math.random() - 0.5),
  waves: (_pitch: number, time: number, length: number) =>
    fade(time, length) * 0.3 * (0.35 + 0.65 * wave(time / 7 - 0.1) ** 2) * (Math.random() - 0.5),
  drops: (_pitch: number, time: number, length: number) =>
    fade(time, length) * (0.05 * (Math.random() - 0.5) + (Math.random() > 0.9985 ? 0.3 * (Math.random() - 0.5) : 0)),
};

const steps: Record<string, number> = { C: -9, D: -7, E: -5, F: -4, G: -2, A: 0, B: 2 };
const pitchOf = ([letter = 'A', octave = '4']: string) => 440 * 2 ** ((steps[letter] ?? 0) / 12 + Number(octave) - 4);

/** Plays a tune: one channel of 16-bit samples, as ffmpeg reads them with `rawSound`. */
export function play(tune: Tune): Buffer {
  const { voice, beat, notes } = tunes[tune];
  const line = notes.split(' ');
  const sound = new Float32Array(Math.ceil((line.length * beat + 0.5) * SAMPLE_RATE));
  line.forEach((note, i) => {
    if (note === '-' || note === '.') return;
    let beats = 1;
    while (line[i + beats] === '-') beats++;
    const length = beats * beat + (voice === 'pluck' ? 0.5 : 0); // a string goes on ringing
    const start = Math.round(i * beat * SAMPLE_RATE);
    for (let n = 0; n < length * SAMPLE_RATE && start + n < sound.length; n++) {
      sound[start + n] = (sound[start + n] ?? 0) + voices[voice](pitchOf(note), n / SAMPLE_RATE, length);
    }
  });
  return Buffer.from(Int16Array.from(sound, (value) => 32_000 * Math.max(-1, Math.min(1, value))).buffer);
}

export const rawSound = ['-f', 's16le', '-ar', String(SAMPLE_RATE), '-ac', '1'];
