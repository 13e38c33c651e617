import { must } from '../../../shell/dom/query';
import { element, html } from '../../../shell/html';
import { failureText, refusalText, wasAnswered } from '../../../shell/request';
import { showSheet } from '../../../shell/sheet';
import { avisoRapido } from '../../../shell/toast';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { formValues } from '../../../shell/ui/form';

interface Campo {
  name: string;
  label: string;
  type?: string;
  value?: string;
  placeholder?: string;
}

interface Dialogo {
  titulo: string;
  dica?: string;
  campos: Campo[];
  confirmar: string;
  /** Does it with what was typed, by name, and gives whether it is done. What was refused can be mended: the question stays until then. */
  agir(valores: Record<string, string>, button: HTMLButtonElement): Promise<boolean>;
}

/** Asks for a few values over the open sheet, which stays, and gives whether it was done. */
export function tkDialogo({ titulo, dica = '', campos, confirmar, agir }: Dialogo): Promise<boolean> {
  const dialog = element<HTMLDialogElement>(html`
    <dialog class="sheet" closedby="any" aria-label="${titulo}">
      <div class="sheet-head"><h2>${titulo}</h2></div>
      <form class="ask-text">
        ${dica && html`<p class="meta">${dica}</p>`}
        ${campos.map(
          ({ name, label, type = 'text', value, placeholder }, i) => html`
            <p class="field">
              <label for="tk-${name}">${label}</label>
              <input id="tk-${name}" name="${name}" type="${type}" value="${value}" placeholder="${placeholder}" autocomplete="off" ${i === 0 && html`autofocus`}>
            </p>`,
        )}
        <div class="buttons answers"><button type="button" class="btn quiet">Cancelar</button><button class="btn">${confirmar}</button></div>
      </form>
    </dialog>`);
  document.body.append(dialog);
  showSheet(dialog);
  must('[type=button]', dialog).addEventListener('click', () => dialog.close());
  let done = Promise.resolve(false);
  const form = must<HTMLFormElement>('form', dialog);
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    done = agir(formValues(form), event.submitter as HTMLButtonElement);
    if (await done) dialog.close();
  });
  return new Promise((resolve) =>
    dialog.addEventListener('close', () => {
      resolve(done); // which may still be on its way
      dialog.remove();
    }),
  );
}

/** Runs what a button does and says how it ended: `done`, the server's own words, or `failure`. True when it is done. */
export async function tkAgir(button: HTMLButtonElement, action: () => Promise<unknown>, done: string | (() => string), failure = 'Erro.') {
  const succeeded = await withBusyButton(
    button,
    async () => {
      await action();
      return true;
    },
    (error) => avisoRapido(wasAnswered(error) ? refusalText(error, failure) : failureText(error), 3000),
  );
  if (succeeded) avisoRapido(typeof done === 'string' ? done : done());
  return !!succeeded;
}
