import { type Markup, put } from '../../shell/html';

const drawn = new WeakMap<Element, string>();

/** Draws a place anew if it has changed. Its pictures don't flicker, and whoever is on one of its buttons stays there. */
export function redraw(place: HTMLElement, markup: Markup) {
  if (drawn.get(place) === markup.text) return;
  drawn.set(place, markup.text);
  const pictures = new Map(Array.from(place.querySelectorAll('img'), (image) => [image.src, image]));
  const buttons = () => [...place.querySelectorAll('button')];
  const { activeElement } = document;
  const at = buttons().indexOf(activeElement as HTMLButtonElement);
  put(place, markup);
  for (const image of place.querySelectorAll('img')) {
    const before = pictures.get(image.src);
    if (pictures.delete(image.src)) image.replaceWith(before as Node);
  }
  if (at < 0) return;
  const same = buttons().find(({ ariaLabel }) => ariaLabel && ariaLabel === activeElement?.ariaLabel);
  (same ?? buttons()[at])?.focus({ preventScroll: true });
}
