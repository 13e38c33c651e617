/** Lets the keyboard go on from a card. */
export function focusCard(card: HTMLElement) {
  card.tabIndex = -1;
  card.focus({ preventScroll: true });
  card.addEventListener('blur', () => card.removeAttribute('tabindex'), { once: true });
}

/** Removes a card from its list. If it had the focus, the next post gets it, or else the one before. */
export function removeCard(card: HTMLElement) {
  if (card.contains(document.activeElement)) {
    const others = [...(card.parentElement?.closest('#feed, section')?.querySelectorAll<HTMLElement>('[data-post-id]') ?? [])].filter(
      (other) => other !== card,
    );
    const next = others.find((other) => card.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);
    const heir = next ?? others.at(-1) ?? card.parentElement;
    if (heir) focusCard(heir);
  }
  card.remove();
}
