/**
 * Makes a tab bar of the `[data-tab]` buttons in `bar`: roles, selection and arrow keys. A button's `aria-controls` names the
 * panel that is shown with it; several may share one. `onSelect` runs when the person picks a tab. The returned function
 * selects one from code, without calling `onSelect`; call it once for the tab to start with.
 */
export function tabs<Id extends string>(bar: HTMLElement, onSelect?: (id: Id) => unknown): (id: Id) => void {
  const buttons = () => [...bar.querySelectorAll<HTMLElement>('[data-tab]')];
  // The bar may not be in the document yet.
  const panelOf = (tab: HTMLElement) =>
    tab.hasAttribute('aria-controls') &&
    (bar.getRootNode() as ParentNode).querySelector<HTMLElement>(`#${tab.getAttribute('aria-controls')}`);

  function select(id: Id) {
    const selected = buttons().find((tab) => tab.dataset.tab === id);
    const shown = selected && panelOf(selected);
    for (const tab of buttons()) {
      Object.assign(tab, { role: 'tab', ariaSelected: String(tab === selected), tabIndex: !selected || tab === selected ? 0 : -1 });
      const panel = panelOf(tab);
      if (panel) panel.hidden = panel !== shown;
    }
    if (shown) Object.assign(shown, { role: 'tabpanel', ariaLabel: selected.textContent });
  }

  bar.role = 'tablist';
  bar.addEventListener('click', ({ target }) => {
    const tab = (target as Element).closest<HTMLElement>('[data-tab]');
    if (!tab) return;
    select(tab.dataset.tab as Id);
    tab.focus();
    onSelect?.(tab.dataset.tab as Id);
  });
  bar.addEventListener('keydown', (event) => {
    const visible = buttons().filter((tab) => !tab.hidden);
    const at = visible.indexOf(event.target as HTMLElement);
    const isColumn = getComputedStyle(bar).flexDirection === 'column';
    const steps: Record<string, number> = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: -1 };
    if (isColumn) Object.assign(steps, { ArrowUp: at - 1, ArrowDown: at + 1 }); // screen readers speak of left and right there, too
    const to = steps[event.key];
    if (at < 0 || to === undefined || event.altKey) return;
    event.preventDefault();
    event.stopPropagation(); // a panel around the bar may move the focus by arrows, too
    visible.at(to % visible.length)?.click();
  });
  return select;
}
