/** What comes late takes the first place behind `from` cards at which nobody is looking. */
export function addUnseen(list: HTMLElement, card: HTMLElement, from = 0) {
  const cards = [...list.querySelectorAll(':scope > article')].slice(from);
  const hidden = cards.find((other) => {
    const { top } = other.getBoundingClientRect();
    return top < 0 || top > innerHeight;
  });
  list.insertBefore(card, hidden ?? cards.at(-1)?.nextSibling ?? null);
}
