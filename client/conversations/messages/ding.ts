/** The short rising sound of a new message. Where a browser has none or allows none, it stays silent. */
export function playMessageDing() {
  try {
    const sound = new AudioContext();
    const tone = sound.createOscillator();
    const volume = sound.createGain();
    const now = sound.currentTime;
    tone.frequency.setValueAtTime(650, now);
    tone.frequency.exponentialRampToValueAtTime(980, now + 0.08);
    volume.gain.setValueAtTime(0.12, now);
    volume.gain.exponentialRampToValueAtTime(0.001, now + 0.15);
    tone.connect(volume).connect(sound.destination);
    tone.onended = () => void sound.close();
    tone.start();
    tone.stop(now + 0.15);
  } catch {
    // The message is on the screen all the same.
  }
}
