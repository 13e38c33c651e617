import { openLayer } from './dom/layers';
import { element, html } from './html';
import { icon } from './ui/icon';

interface Option {
  id: string;
  rotulo: string;
  desc?: string;
  /** Drawn as dangerous: it deletes, blocks or leaves. */
  perigo?: boolean;
}

let current: HTMLDialogElement | undefined;

/** Opens a dialog over the page. Going back closes it, too. */
export function showSheet(sheet: HTMLDialogElement) {
  sheet.showModal();
  const closed = openLayer(() => sheet.close());
  sheet.addEventListener('close', closed, { once: true });
}

/** Whether somebody has opened something or is writing: nothing that they did not ask for may cover that. */
export const isOccupied = () => !!document.querySelector(':modal, :popover-open:not(.toasts), :is(input, textarea):focus');

/** A question over the page with a few answers: gives the `id` of the chosen one, or null. */
export function abrirSheetAcoes(title: string, options: Option[]): Promise<string | null> {
  current?.close(); // whoever asked before gets null as the answer
  current?.remove();
  const sheet = element<HTMLDialogElement>(html`
    <dialog class="sheet" closedby="any" aria-label="${title}">
      <div class="sheet-head"><h2>${title}</h2><button class="icon-btn" value="" aria-label="Fechar">${icon('x')}</button></div>
      ${options.map(
        ({ id, rotulo, desc, perigo }) => html`
          <button class="row ${perigo && 'danger'}" value="${id}"><span class="grow"><span class="name">${rotulo}</span>${desc && html`<span class="meta">${desc}</span>`}</span></button>`,
      )}
    </dialog>`);
  current = sheet;
  document.body.append(sheet);
  showSheet(sheet);

  return new Promise((resolve) => {
    sheet.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest('button');
      if (button) sheet.close(button.value);
    });
    sheet.addEventListener('close', () => {
      resolve(sheet.returnValue || null);
      // It slides away first. A timer, because frames and transitions stand still in a background tab.
      window.setTimeout(() => sheet.remove(), 300);
    });
  });
}

/** Asks before something that cannot be taken back. */
export async function confirmarAcao(title: string, label: string, options: { desc?: string; perigo?: boolean; cancelar?: string } = {}) {
  const { desc, perigo = true, cancelar = 'Voltar' } = options;
  const answer = await abrirSheetAcoes(title, [
    { id: 'sim', rotulo: label, desc, perigo },
    { id: 'nao', rotulo: cancelar },
  ]);
  return answer === 'sim';
}
