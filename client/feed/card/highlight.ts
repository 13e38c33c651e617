import './highlight.css';

/** Brings something into the middle of the screen and marks it for a while. */
export function highlight(element: HTMLElement) {
  const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  element.scrollIntoView({ behavior: calm ? 'instant' : 'smooth', block: 'center' });
  element.classList.add('post-destaque');
  window.setTimeout(() => element.classList.remove('post-destaque'), 5000);
}
