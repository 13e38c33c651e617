import { must } from '../../shell/dom/query';
import type { Route } from '../../shell/router';
import { focusCard } from '../card/focus';

/** Where somebody was reading. A card and not a scroll offset, because cards come and go above it meanwhile. */
interface Place {
  card: HTMLElement;
  /** Its distance from the top of the viewport. */
  top: number;
  focused: Element | null;
}

/** By history entry. */
const places = new Map<number, Place>();
const feed = must('#feed');

/** Reading `scrollY` forces a layout, and the first view is left once while the page starts. */
let scrolled = false;
addEventListener('scroll', () => (scrolled = true), { once: true, passive: true });

/** Notes the reader's place in a list of posts when the view is left, and goes back there when they return to it. */
export function keepPlace({ signal, returning }: Route, list = feed) {
  const entry: number = history.state?.entry ?? 0;
  const place = returning && places.get(entry);
  if (place) restore(place, list);
  signal.addEventListener('abort', () => {
    const card = scrolled && scrollY > 0 && firstCardOnScreen(list);
    if (card) places.set(entry, { card, top: card.getBoundingClientRect().top, focused: document.activeElement });
    else places.delete(entry);
  });
}

/** Goes by groups first: measuring a card inside a far one would lay the whole group out. */
function firstCardOnScreen(parent: Element): HTMLElement | undefined {
  const found = [...parent.children].find((child) => child.matches('.card-post, .card-group') && child.getBoundingClientRect().bottom > 0);
  return found?.matches('.card-group') ? firstCardOnScreen(found) : (found as HTMLElement | undefined);
}

function restore({ card, top, focused }: Place, list: HTMLElement) {
  if (!card.isConnected) return;
  scrollBy({ top: card.getBoundingClientRect().top - top, behavior: 'instant' });
  if (!document.activeElement?.matches('body, main, main > section')) return; // something else has asked for the focus
  // Otherwise the next Tab would start at the top of the page, and scroll there.
  if (focused instanceof HTMLElement && list.contains(focused)) focused.focus({ preventScroll: true });
  else focusCard(card);
}
