import { openLayer } from '../../../shell/dom/layers';
import { html } from '../../../shell/html';
import { part } from './view';

/** What belongs to a room beside its chat. */
type Panel = 'grupo-voz' | 'grupo-encontros' | 'grupo-membros' | 'grupo-admin';

let open: Panel | undefined;
let closed = () => {};

/** The button that opens and closes one of them. */
export const panelButton = (panel: Panel, label: string, count = 0) => html`
  <button class="chip" aria-controls="${panel}" aria-expanded="${panel === open}">${label}${count > 0 && html` <span class="count">${count}</span>`}</button>`;

/** Shows a panel over the messages, or none. Going back and Escape close it. */
export function showPanel(panel?: Panel) {
  const before = open;
  open = panel;
  part('grupo-paineis').hidden = !panel;
  for (const section of part('grupo-paineis').children as HTMLCollectionOf<HTMLElement>) section.hidden = section.id !== panel;
  for (const button of part('grupo-acoes').querySelectorAll('[aria-controls]'))
    button.ariaExpanded = String(button.getAttribute('aria-controls') === panel);
  if (panel && !before) closed = openLayer(() => showPanel());
  if (!panel && before) closed();
}

part('grupo-acoes').addEventListener('click', ({ target }) => {
  const panel = (target as Element).closest('[aria-controls]')?.getAttribute('aria-controls') as Panel | undefined;
  if (panel) showPanel(panel === open ? undefined : panel);
});

part('view-grupo').addEventListener('keydown', ({ key }) => {
  if (key !== 'Escape' || !open) return;
  part('grupo-acoes').querySelector<HTMLElement>(`[aria-controls="${open}"]`)?.focus();
  showPanel();
});

// The line above the messages tells of the voice room and leads there.
part('grupo-voz-strip').addEventListener('click', ({ target }) => {
  if ((target as Element).matches('button:last-child')) showPanel('grupo-voz');
});
