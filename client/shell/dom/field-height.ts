/** Does what `field-sizing: content` asks for, in browsers that do not know it: a text field is as high as its text. */
export function fitFieldHeights() {
  if (CSS.supports('field-sizing', 'content')) return;
  document.addEventListener('input', ({ target }) => fitHeight(target));
  // The room of the field that has the focus may change: the composer opens, or a phone is turned.
  const observer = new ResizeObserver(([entry]) => requestAnimationFrame(() => fitHeight(entry?.target)));
  const follow = (field: EventTarget | null) => {
    observer.disconnect();
    observer.observe(field as Element);
  };
  document.addEventListener('focusin', ({ target }) => follow(target));
  follow(document.activeElement ?? document.body); // somebody may have been quicker than this
  // Weaker than every other style: a field with a height of its own, as the closed composer, keeps it. One that was emptied by
  // script, as after sending, is low again.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(':where(textarea:not(:placeholder-shown)) { height: var(--text-height, auto); }');
  document.adoptedStyleSheets.push(sheet);
}

function fitHeight(field?: EventTarget | null) {
  if (!(field instanceof HTMLTextAreaElement)) return;
  field.style.setProperty('--text-height', 'auto');
  const borders = field.offsetHeight - field.clientHeight;
  field.style.setProperty('--text-height', `${field.scrollHeight + borders}px`);
}
