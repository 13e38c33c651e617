import { must } from '../../shell/dom/query';

/** Keeps the bar at each clip's bottom edge in step with it, and winds the clip to where somebody puts the bar. */
export function listenForProgress(feed: HTMLElement) {
  // Media events do not bubble.
  for (const type of ['timeupdate', 'seeking'])
    feed.addEventListener(
      type,
      ({ target }) => {
        const { currentTime, duration } = target as HTMLVideoElement;
        const bar = (target as Element).closest('.frame')?.querySelector<HTMLElement>('.progress');
        if (!bar || !(duration > 0) || duration === Infinity) return;
        const done = Math.min(1, currentTime / duration);
        must('i', bar).style.scale = `${done} 1`;
        must<HTMLInputElement>('input', bar).value = String(done);
      },
      true,
    );
  feed.addEventListener('input', ({ target }) => {
    const video = (target as Element).closest('.frame')?.querySelector('video');
    if (video && Number.isFinite(video.duration)) video.currentTime = Number((target as HTMLInputElement).value) * video.duration;
  });
}
