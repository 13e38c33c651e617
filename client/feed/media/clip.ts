import { midiaUrl } from '../../shell/format';
import { whenScrollSettles } from './fast-scroll';

/** The still picture of a video, which the server makes from it. */
export const posterDoVideo = (key: string | null) => `${midiaUrl(key)}?poster=1`;

/** How much of each clip is on screen. */
const shown = new WeakMap<HTMLVideoElement, number>();
const MOSTLY = 0.6;

const feedVideoIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting, intersectionRatio } of entries) {
      const video = target as HTMLVideoElement;
      shown.set(video, isIntersecting ? intersectionRatio : -1);
      if (video === document.pictureInPictureElement) continue; // somebody goes on watching while they read
      if (intersectionRatio <= MOSTLY && !video.paused) video.pause();
      void whenScrollSettles().then(() => follow(video));
    }
  },
  { threshold: [0, MOSTLY] },
);

/** Clips play without sound while they are on screen, unless they only fly by. Out of sight they give up what they have loaded. */
function follow(video: HTMLVideoElement) {
  const share = shown.get(video) ?? 0;
  if (share > MOSTLY && !video.closest('[inert]')) {
    video.muted = true;
    video.play().catch(() => {}); // the browser may want a tap first
  } else if (share < 0 && video.readyState) video.load();
}

const DOUBLE_TAP = 340;

/** Lets a clip play while it is seen, and open among the short videos by two taps. */
export function ligarDuploToqueFlash(video: HTMLVideoElement | null, postId: number) {
  if (!video) return;
  feedVideoIO.observe(video);
  const open = (event: Event) => {
    event.preventDefault();
    video.pause();
    location.assign(`/flash?v=${postId}&from=praca`);
  };
  video.addEventListener('dblclick', open);
  let last = 0;
  video.addEventListener('touchend', (event) => {
    if (event.timeStamp - last < DOUBLE_TAP) open(event);
    last = event.timeStamp;
  });
}
