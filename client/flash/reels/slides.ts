import { must } from '../../shell/dom/query';

/** Slides: clips and debates. The invitation to guests and the end of the list are none. */
const SLIDES = ':scope > .reel';

export const slidesOf = (feed: Element) => [...feed.querySelectorAll<HTMLElement>(SLIDES)];

export const feedOf = (slide: Element) => slide.closest<HTMLElement>('.reels');

export const slideOf = (feed: Element, id: number | string) =>
  feed.querySelector<HTMLElement>(`${SLIDES}[data-id="${CSS.escape(String(id))}"]`);

/** The feed of the view that is open; none among the debates. */
export const openFeed = () => document.querySelector<HTMLElement>('main > section:not([hidden]) .reels');

/** All slides are as high as the feed. */
const heightOf = (feed: HTMLElement) => feed.querySelector<HTMLElement>(SLIDES)?.offsetHeight || feed.clientHeight || 1;

const currentIndex = (feed: HTMLElement) => Math.round(feed.scrollTop / heightOf(feed));

export const currentSlide = (feed: HTMLElement): HTMLElement | undefined => slidesOf(feed)[currentIndex(feed)];

/** The slide that many further on; none beyond the ends. */
export const neighbour = (feed: HTMLElement, step: number): HTMLElement | undefined => slidesOf(feed)[currentIndex(feed) + step];

/** Scrolls a slide's feed so that the slide fills it. */
export function irParaReel(slide: HTMLElement | undefined, behavior: 'smooth' | 'auto' = 'smooth') {
  const feed = slide && feedOf(slide);
  const index = feed ? slidesOf(feed).indexOf(slide) : -1;
  if (!feed || index < 0) return;
  const instant = behavior === 'auto' || matchMedia('(prefers-reduced-motion: reduce)').matches;
  feed.scrollTo({ top: index * heightOf(feed), behavior: instant ? 'instant' : 'smooth' });
}

export const frameOf = (slide: Element) => must('.film', slide);
