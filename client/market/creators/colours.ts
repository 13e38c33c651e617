/** Gives the elements the colours of their records. The content policy ignores `style` in markup. */
export function paintColours(root: ParentNode) {
  for (const element of root.querySelectorAll<HTMLElement>('[data-cor]')) {
    const { cor = '' } = element.dataset;
    if (/^#[0-9a-f]{6}$/i.test(cor)) element.style.backgroundColor = cor;
  }
}
