import { $, must } from '../../dom/query';
import { html, put } from '../../html';
import { failureText, refusalText, wasAnswered } from '../../request';
import '../../styles/form.css';

/** What was typed into a form: a password as it is, everything else trimmed. */
export const formValues = (form: HTMLFormElement) =>
  Object.fromEntries([...new FormData(form)].map(([name, value]) => [name, name === 'senha' ? value : String(value).trim()])) as Record<
    string,
    string
  >;

const edits = new WeakMap<HTMLElement, AbortController>();

/** Hides a message at the next input in what it speaks of, some fields or a whole form, or when it is sent again. The next call for the same message replaces this one. */
export function hideOnceEdited(message: HTMLElement, ...subjects: HTMLElement[]) {
  edits.get(message)?.abort();
  const edit = new AbortController();
  edits.set(message, edit);
  const hide = () => {
    edit.abort();
    message.hidden = true;
    for (const subject of subjects) subject.ariaInvalid = null;
  };
  for (const subject of subjects) {
    subject.addEventListener('input', hide, { signal: edit.signal });
    // On its way down, or a message that the same submission brings would go with it.
    (subject.closest('form') ?? subject).addEventListener('submit', hide, { signal: edit.signal, capture: true });
  }
}

const messageOf = (within: HTMLElement) => must('.form-message', within.closest('main, dialog') ?? within);

/** Finds the address in "Foi engano? Escreva para …" */
const OUR_ADDRESS = /(?<=screva para )([^\s@]+@\S+\w)/;

/** Sets the one message that all forms of a screen share; an empty text hides it. */
export function showFormMessage(within: HTMLElement, text: string, look: 'danger' | 'success' | 'warning' = 'danger') {
  const message = messageOf(within);
  hideOnceEdited(message, within);
  message.className = `notice ${look} form-message`;
  message.hidden = !text;
  const [before = '', address, after] = text.split(OUR_ADDRESS);
  put(message, html`<span>${before}${address && html`<a class="link" href="mailto:${address}">${address}</a>`}${after}</span>`);
  // In a low window it would cover the button that has to be tapped again.
  if (text && within.matches('form')) $('button:not([type])', within)?.scrollIntoView({ block: 'nearest' });
}

/** Shows what is wrong with a field, and focuses it. `or` names another one that would do in its place. */
export function showFieldError(form: HTMLFormElement, name: string, text: string, or = name) {
  showFormMessage(form, text);
  const [field, other] = [name, or].map((each) => form.elements.namedItem(each)) as [HTMLInputElement, HTMLInputElement];
  hideOnceEdited(messageOf(form), field, other);
  field.closest('details')?.setAttribute('open', '');
  field.ariaInvalid = 'true';
  field.focus();
  field.scrollIntoView({ block: 'nearest' }); // one that had the focus would stay under the message, above a phone's keyboard
}

/** Shows a failure in the form's message, or at the field that it is about; `otherwise` for a refusal that has no text of its own. */
export const showFailureIn = (otherwise: string) => (error: unknown, form: HTMLFormElement) => {
  if (!wasAnswered(error)) showFormMessage(form, failureText(error));
  else if (error.data?.campo) showFieldError(form, String(error.data.campo), error.message);
  else showFormMessage(form, refusalText(error, otherwise));
};
