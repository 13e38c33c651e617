import { midiaUrl } from '../../shell/helpers';

/** The still picture of a video, which the server makes from it. */
export const posterDoVideo = (key: string | null) => `${midiaUrl(key)}?poster=1`;

/** Clips play without sound while they are on screen. Out of sight they give up what they have loaded. */
const feedVideoIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting, intersectionRatio } of entries) {
      const video = target as HTMLVideoElement;
      if (video === document.pictureInPictureElement) continue; // somebody goes on watching while they read
      if (isIntersecting && intersectionRatio > 0.6 && !video.closest('[inert]')) {
        video.muted = true;
        video.play().catch(() => {}); // the browser may want a tap first
      } else if (!isIntersecting && video.readyState) video.load();
      else if (!video.paused) video.pause();
    }
  },
  { threshold: [0, 0.6] },
);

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
