/** Lets a player play a recording that is in this page alone. */
export function loadSound(player: HTMLAudioElement, blob: Blob) {
  URL.revokeObjectURL(player.src);
  player.src = URL.createObjectURL(blob);
}

export function unloadSound(player: HTMLAudioElement) {
  player.pause();
  URL.revokeObjectURL(player.src);
  player.removeAttribute('src');
  player.load();
}
