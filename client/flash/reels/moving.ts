import { prefersReducedMotion } from '../../shell/device/platform';
import { enter } from './players';
import { feedOf, slidesOf } from './slides';

const GLIDE_MS = 280;
const GLIDE_EASING = 'cubic-bezier(0.2, 0.8, 0.2, 1)';

/** What moves when a finger or a step brings the next slide on screen. The slides themselves stand: the feed would snap to them. */
const contentsAround = (feed: HTMLElement, index: number) =>
  slidesOf(feed)
    .slice(Math.max(0, index - 1), index + 2)
    .flatMap((slide) => [...slide.children] as HTMLElement[]);

/**
 * Brings a slide on screen and starts its clip. The feed is there at once; only the picture glides, from where a finger has
 * `dragged` it. The browser's own smooth scrolling takes twice as long, and waits for the page's thread.
 */
export function irParaReel(slide: HTMLElement | undefined, behavior: 'smooth' | 'auto' = 'smooth', dragged = 0) {
  const feed = slide && feedOf(slide);
  const index = feed ? slidesOf(feed).indexOf(slide) : -1;
  if (!feed || index < 0) return;
  const top = index * feed.clientHeight;
  const distance = top - feed.scrollTop + dragged;
  feed.scrollTo({ top, behavior: 'instant' });
  const isStep = Math.abs(distance) < 1.5 * feed.clientHeight;
  const still = behavior === 'auto' || !isStep || prefersReducedMotion();
  for (const part of contentsAround(feed, index)) {
    part.style.translate = '';
    if (!still) part.animate({ translate: [`0 ${distance}px`, '0 0'] }, { duration: GLIDE_MS, easing: GLIDE_EASING });
  }
  enter(slide);
}

/** Moves the picture with a finger; beyond the first and the last slide it resists. */
export function dragReels(slide: HTMLElement, down: number) {
  const feed = feedOf(slide);
  if (!feed) return;
  const slides = slidesOf(feed);
  const beyond = down > 0 ? slide === slides[0] : !slide.nextElementSibling;
  for (const part of contentsAround(feed, slides.indexOf(slide))) {
    for (const animation of part.getAnimations()) animation.finish(); // of the swipe before
    part.style.translate = `0 ${beyond ? down / 3 : down}px`;
  }
}
