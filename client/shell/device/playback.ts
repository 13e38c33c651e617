/** The one <audio> or <video> that is audible. Muted clips and live streams (`srcObject`) do not count. */
let player: HTMLMediaElement | undefined;

/** How many calls ring or go on: meanwhile no player sounds. */
let silences = 0;

/** Makes the page's players take turns: one that becomes audible pauses the one before. Called once, at the start. */
export function startPlayback() {
  // Media events do not bubble.
  for (const type of ['play', 'volumechange']) document.addEventListener(type, takeTurn, true);
}

function takeTurn({ target }: Event) {
  if (!(target instanceof HTMLMediaElement) || target === player || target.paused || target.muted || target.srcObject) return;
  if (silences) return target.pause();
  pausePlayer();
  player = target;
}

/** Pauses whatever is audible; it keeps its position. */
export function pausePlayer() {
  if (!player?.muted) player?.pause();
  player = undefined;
}

/** Pauses whatever is audible, and whatever would become so until the returned function is called. */
export function keepSilent() {
  pausePlayer();
  silences++;
  return () => void silences--;
}

/** Pauses the player of a view that is being left, unless somebody watches it in picture-in-picture. */
export function pauseOnLeave() {
  if (player !== document.pictureInPictureElement) pausePlayer();
}
