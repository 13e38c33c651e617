import { must } from '../../shell/dom/query';
import { fmtRelogio } from '../../shell/format';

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
        const slider = must<HTMLInputElement>('input', bar);
        slider.value = String(done);
        // Screen readers say each change of the focused control, over the clip's sound.
        if (slider !== document.activeElement) nameTime(slider, target as HTMLVideoElement);
      },
      true,
    );
  // A step of the slider itself is a hundredth of the clip: one press would neither be seen nor change what is said.
  feed.addEventListener('keydown', (event) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const slider = event.target as HTMLInputElement;
    const video = slider.closest('.frame')?.querySelector('video');
    if (!direction || slider.type !== 'range' || !video || !Number.isFinite(video.duration)) return;
    event.preventDefault();
    video.currentTime += direction * Math.max(1, video.duration / 20);
    nameTime(slider, video);
  });
  feed.addEventListener('input', ({ target }) => {
    const video = (target as Element).closest('.frame')?.querySelector('video');
    if (!video || !Number.isFinite(video.duration)) return;
    video.currentTime = Number((target as HTMLInputElement).value) * video.duration;
    nameTime(target as HTMLInputElement, video);
  });
}

function nameTime(slider: HTMLInputElement, { currentTime, duration }: HTMLVideoElement) {
  slider.ariaValueText = `${fmtRelogio(currentTime)} de ${fmtRelogio(duration)}`;
}
