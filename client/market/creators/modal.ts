import { keepFormDraft } from '../../shell/device/form-draft';
import { must } from '../../shell/dom/query';
import { html, type Markup, put } from '../../shell/html';
import { failureText, isUnauthorized } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import { formValues } from '../../shell/ui/form';
import { onSubmit } from '../../shell/ui/submit';
import { paintColours } from './colours';
import { view } from './view';

const TOAST_MS = 3200;

export const toast = (text: string) => avisoRapido(text, TOAST_MS);

/** What a failure says: a guest reads what an account would be for. */
export const failure = (signIn: string) => (error: unknown) => toast(isUnauthorized(error) ? signIn : failureText(error));

const modal = must<HTMLDialogElement>('#blg-modal', view);
const content = must('#blg-modal-corpo', modal);

/** Opens the one modal, in place of what it showed. */
export function abrirModal(title: string, body: Markup) {
  must('#blg-modal-titulo', modal).textContent = title;
  put(content, body);
  paintColours(content);
  if (!modal.open) showSheet(modal);
  modal.scrollTo(0, 0);
}

export const fecharModal = () => modal.close();

interface ModalForm {
  /** Names what was typed: it is there again when the same form is opened once more. */
  id: string;
  title: string;
  /** Above the fields. */
  intro?: Markup;
  fields: Markup;
  submit: string;
  /** Below the button. */
  hint?: string;
  /** What a guest reads. */
  signIn: string;
  /** `key` is the idempotency key of what is written there, also after the app was closed. */
  send: (values: Record<string, string>, key: string) => Promise<unknown>;
}

let shown: (ModalForm & { draft: ReturnType<typeof keepFormDraft> }) | undefined;

/** Opens a form in the modal. It closes once `send` has succeeded; otherwise what was typed stays. */
export function openForm(form: ModalForm) {
  const { id, title, intro, fields, submit, hint } = form;
  abrirModal(
    title,
    html`${intro}<form class="fields" id="blg-${id}">${fields}<button class="btn wide">${submit}</button>${hint && html`<p class="meta">${hint}</p>`}</form>`,
  );
  shown = { ...form, draft: keepFormDraft(must('form', content), `criadores.${id}`) };
}

async function sendAndClose(form: HTMLFormElement) {
  const sent = shown;
  if (!sent) return;
  await sent.send(formValues(form), sent.draft.key);
  sent.draft.drop();
  if (sent === shown) fecharModal(); // else it shows another form by now
}
onSubmit(content, sendAndClose, (error) => failure(shown?.signIn ?? '')(error));

export const field = (label: string, control: Markup) => html`<label class="field"><span class="label">${label}</span>${control}</label>`;
