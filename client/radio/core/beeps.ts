let context: AudioContext | undefined;

/** Plays one tone: hertz, and seconds. Without an audio output nothing sounds. */
export function tom(freq: number, duracao: number, atraso = 0, volume = 0.07) {
  try {
    context ??= new AudioContext();
    void context.resume().catch(() => {});
    const start = context.currentTime + atraso;
    const end = start + duracao;
    const oscillator = new OscillatorNode(context, { frequency: freq });
    const gain = new GainNode(context, { gain: 0 });
    // It rises and falls within hundredths of a second: without that it would click.
    gain.gain.setValueAtTime(0, start);
    gain.gain.linearRampToValueAtTime(volume, start + 0.01);
    gain.gain.setValueAtTime(volume, end - 0.02);
    gain.gain.linearRampToValueAtTime(0, end);
    oscillator.connect(gain).connect(context.destination);
    oscillator.start(start);
    oscillator.stop(end + 0.02);
  } catch {
    // The browser has no free output.
  }
}

/** The floor is the member's. */
export function bipTransmitir() {
  tom(880, 0.08);
  tom(1180, 0.09, 0.11);
}

/** The member's transmission has ended. */
export const bipEncerrar = () => tom(420, 0.13);

/** The channel is busy, or the floor was given back. */
export function bipOcupado() {
  tom(300, 0.07);
  tom(300, 0.07, 0.12);
}

/** The channel selector clicks. */
export function bipSintonizar() {
  tom(1500, 0.035, 0, 0.05);
  tom(1150, 0.045, 0.06, 0.05);
}

/** Somebody else begins to transmit. */
export const bipReceber = () => tom(520, 0.05, 0, 0.045);
