/** Does what `field-sizing: content` asks for, in browsers that do not know it: a text field is as high as its text. */
export function fitFieldHeights() {
  if (CSS.supports('field-sizing', 'content')) return;
  for (const type of ['input', 'focusin']) document.addEventListener(type, ({ target }) => fitHeight(target));
  // A field that was emptied by script, as after sending, is low again.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('textarea:placeholder-shown { height: auto !important; }');
  document.adoptedStyleSheets.push(sheet);
}

function fitHeight(field: EventTarget | null) {
  if (!(field instanceof HTMLTextAreaElement)) return;
  field.style.height = 'auto';
  const borders = field.offsetHeight - field.clientHeight;
  field.style.height = `${field.scrollHeight + borders}px`;
}
