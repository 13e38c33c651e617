/** All that a feed holds is as high as the feed itself: clips, debates, the invitation to guests and the end of the list. */
export const slidesOf = (feed: Element) => [...feed.children] as HTMLElement[];

export const feedOf = (slide: Element) => slide.closest<HTMLElement>('.reels');

export const slideOf = (feed: Element, id: number | string) =>
  feed.querySelector<HTMLElement>(`:scope > .reel[data-id="${CSS.escape(String(id))}"]`);

const currentIndex = (feed: HTMLElement) => Math.round(feed.scrollTop / (feed.clientHeight || 1));

export const currentSlide = (feed: HTMLElement): HTMLElement | undefined => slidesOf(feed)[currentIndex(feed)];

/** The slide that many further on; none beyond the ends. */
export const neighbour = (feed: HTMLElement, step: number): HTMLElement | undefined => slidesOf(feed)[currentIndex(feed) + step];
