import { must } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';

/** The same post may be on several cards: in the feed, on its own page, among search results. */
export const cardsOf = (id: number) => document.querySelectorAll<HTMLElement>(`[data-post-id="${id}"]`);

/** Writes the number beside a button's icon on every card of a post; zero shows nothing. */
export function showCount(id: number, action: 'like' | 'comment', count: number) {
  for (const card of cardsOf(id)) must(`[data-do="${action}"] [data-count]`, card).textContent = count > 0 ? fmtCount(count) : '';
}
