/** Lets a player play a recording that is in this page alone. */
export function loadSound(player: HTMLAudioElement, blob: Blob) {
  URL.revokeObjectURL(player.src);
  player.src = URL.createObjectURL(blob);
  player.addEventListener('loadedmetadata', () => findLength(player), { once: true });
}

/** A browser's own recording states no length, so it could not be wound: going to its end finds it. */
function findLength(player: HTMLAudioElement) {
  if (player.duration !== Infinity) return;
  player.addEventListener('seeked', () => (player.currentTime = 0), { once: true });
  player.currentTime = Number.MAX_SAFE_INTEGER;
}

export function unloadSound(player: HTMLAudioElement) {
  player.pause();
  URL.revokeObjectURL(player.src);
  player.removeAttribute('src');
  player.load();
}
