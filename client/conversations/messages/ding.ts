/** The short rising chime of a new message. */
export function playMessageDing() {
  try {
    const context = new AudioContext();
    const tone = context.createOscillator();
    const volume = context.createGain();
    const now = context.currentTime;
    tone.frequency.setValueAtTime(650, now);
    tone.frequency.exponentialRampToValueAtTime(980, now + 0.08);
    volume.gain.setValueAtTime(0.12, now);
    volume.gain.exponentialRampToValueAtTime(0.001, now + 0.15);
    tone.connect(volume).connect(context.destination);
    tone.onended = () => void context.close();
    tone.start();
    tone.stop(now + 0.15);
  } catch {
    // No Web Audio here; the message is on screen all the same.
  }
}
