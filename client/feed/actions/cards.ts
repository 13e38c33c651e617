import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';

/** The same post may be on several cards: in the feed, on its own page, among search results. */
export const cardsOf = (id: number) => document.querySelectorAll<HTMLElement>(`[data-post-id="${id}"]`);

/** Writes a number beside the icon of a card's button; a zero stays unsaid. */
export function showCount(id: number, button: string, count: number) {
  for (const card of cardsOf(id)) {
    const place = $(`[data-do="${button}"] [data-count]`, card);
    if (place) place.textContent = count > 0 ? fmtCount(count) : '';
  }
}

/** Lets a like be felt. */
export function celebrate(button: HTMLElement) {
  navigator.vibrate?.(15);
  if (!matchMedia('(prefers-reduced-motion: reduce)').matches) $('.icon', button)?.animate({ scale: [1, 1.4, 1] }, 400);
}
