import { estado } from '../state';

/** Sets every player of a received voice to the volume chosen. Whoever adds a player calls it. */
export function aplicarVolume() {
  for (const player of document.querySelectorAll<HTMLAudioElement>('audio[data-radio]')) {
    player.volume = estado.mudo ? 0 : estado.volume;
    player.muted = estado.mudo; // iPhones leave the volume to its buttons
  }
}
