import { prefersReducedMotion } from '../../shell/device/platform';
import './highlight.css';

const HIGHLIGHT_MS = 5000;

/** Brings something into the middle of the screen and marks it for a while. */
export function highlight(element: HTMLElement, { scroll = true } = {}) {
  if (scroll) element.scrollIntoView({ behavior: prefersReducedMotion() ? 'instant' : 'smooth', block: 'center' });
  element.classList.add('post-destaque');
  window.setTimeout(() => element.classList.remove('post-destaque'), HIGHLIGHT_MS);
}
