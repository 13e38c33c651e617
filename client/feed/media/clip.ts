import { midiaUrl } from '../../shell/format';
import { navigateTo } from '../../shell/router';
import { whenScrollSettles } from './fast-scroll';

/** The still picture of a video, which the server makes from it. */
export const posterDoVideo = (key: string | null) => `${midiaUrl(key)}?poster=1`;

/** A clip plays while more than this share of it is on screen. */
const PLAY_RATIO = 0.6;
const DOUBLE_TAP_MS = 340;

/** The share of each clip that is on screen; -1 once it has left it. */
const visibleRatios = new WeakMap<HTMLVideoElement, number>();

const feedVideoIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting, intersectionRatio } of entries) {
      const video = target as HTMLVideoElement;
      visibleRatios.set(video, isIntersecting ? intersectionRatio : -1);
      if (video === document.pictureInPictureElement) continue; // somebody goes on watching while they read
      if (intersectionRatio <= PLAY_RATIO && !video.paused) video.pause();
      void whenScrollSettles().then(() => playOrUnload(video));
    }
  },
  { threshold: [0, PLAY_RATIO] },
);

/** Clips play muted while they are on screen, unless they only fly by. Off screen they release what they have loaded. */
function playOrUnload(video: HTMLVideoElement) {
  const ratio = visibleRatios.get(video) ?? 0;
  if (ratio > PLAY_RATIO && !video.closest('[inert]')) {
    video.muted = true;
    video.play().catch(() => {}); // the browser may want a tap first
  } else if (ratio < 0 && video.readyState) video.load();
}

/** Lets the clips under `root` play while they are seen, and open among the short videos by a double tap. */
export function observarVideosDoFeed(root: HTMLElement, postId: number) {
  for (const video of root.querySelectorAll<HTMLVideoElement>('.clip > video')) {
    feedVideoIO.observe(video);
    ligarDuploToqueFlash(video, postId);
  }
}

function ligarDuploToqueFlash(video: HTMLVideoElement, postId: number) {
  const open = (event: Event) => {
    event.preventDefault();
    abrirFlashDoPost(video, postId);
  };
  video.addEventListener('dblclick', open);
  let lastTap = 0;
  video.addEventListener('touchend', (event) => {
    if (event.timeStamp - lastTap < DOUBLE_TAP_MS) open(event);
    lastTap = event.timeStamp;
  });
}

function abrirFlashDoPost(video: HTMLVideoElement, postId: number) {
  video.pause();
  void navigateTo(`/flash?v=${postId}&from=praca`);
}
