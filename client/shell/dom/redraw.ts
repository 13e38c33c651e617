import { type Markup, put } from '../html';
import { releasePictures } from './pictures';

const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex]';
const drawn = new WeakMap<Element, { text: string; first: Node | null; last: Node | null }>();

/** `put` for what is drawn again and again, as after each poll: equal markup changes nothing, and the focus keeps its place. */
export function redraw(box: Element, markup: Markup) {
  const before = drawn.get(box);
  const isUntouched = before?.first === box.firstChild && before.last === box.lastChild;
  if (isUntouched && before.text === markup.text) return;
  const controls = () => [...box.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const focused = document.activeElement as HTMLElement;
  const index = box.contains(focused) ? controls().indexOf(focused) : -1;
  releasePictures(box);
  put(box, markup);
  drawn.set(box, { text: markup.text, first: box.firstChild, last: box.lastChild });
  if (index < 0) return;
  const href = focused.getAttribute('href');
  const sameLink = href ? controls().find((control) => control.getAttribute('href') === href) : undefined;
  (sameLink ?? controls()[index])?.focus({ preventScroll: true });
}
