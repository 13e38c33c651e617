import { add, element, html, type Markup, put } from '../../shell/html';

/** The messages of a chat in their box, the newest at the end. Whoever reads further up stays there; `near` is how many pixels from the end is still the end. */
export function openLog(box: HTMLElement, near: number) {
  let atEnd = true;
  const leftToScroll = () => box.scrollHeight - box.scrollTop - box.clientHeight;

  function toEnd() {
    box.scrollTop = box.scrollHeight;
    atEnd = true;
  }

  box.addEventListener('scroll', () => (atEnd = leftToScroll() < near), { passive: true });
  // A keyboard or a longer text in the field takes room from the messages: the last one stays in sight.
  new ResizeObserver(() => atEnd && toEnd()).observe(box);

  /** A screen reader tells what somebody says now, and not all that was said before. */
  function quietly(work: () => void) {
    box.ariaLive = 'off';
    work();
    window.setTimeout(() => (box.ariaLive = 'polite'), 1000);
  }

  return {
    toEnd,
    /** Shows this alone; `finish` may add to it. */
    begin: (content: Markup, finish?: (box: HTMLElement) => void) =>
      quietly(() => {
        put(box, content);
        finish?.(box);
        toEnd();
      }),
    append(messages: Markup, finish?: (box: HTMLElement) => void) {
      const follow = leftToScroll() < near;
      add(box, messages);
      finish?.(box);
      if (follow) toEnd();
    },
    /** Puts older messages above the others, which stay where they are on screen. */
    prepend: (messages: Markup) =>
      quietly(() => {
        const below = box.scrollHeight - box.scrollTop;
        box.prepend(...element(html`<div>${messages}</div>`).children);
        box.scrollTop = box.scrollHeight - below;
      }),
  };
}
