import { type Markup, put } from '../html';

const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex]';
const drawn = new WeakMap<Element, { text: string; first: Node | null }>();

/** `put` for what is drawn again and again, as after each poll: equal markup changes nothing, and the focus keeps its place. */
export function redraw(box: Element, markup: Markup) {
  const last = drawn.get(box);
  if (last?.text === markup.text && last.first === box.firstChild) return;
  const controls = () => [...box.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const focused = document.activeElement as HTMLElement;
  const index = box.contains(focused) ? controls().indexOf(focused) : -1;
  put(box, markup);
  drawn.set(box, { text: markup.text, first: box.firstChild });
  if (index < 0) return;
  const href = focused.getAttribute('href');
  const sameLink = href ? controls().find((control) => control.getAttribute('href') === href) : undefined;
  (sameLink ?? controls()[index])?.focus({ preventScroll: true });
}
