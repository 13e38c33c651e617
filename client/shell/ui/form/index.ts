import { $ } from '../../dom/query';
import { failureText, RequestFailure } from '../../request';
import './form.css';

/** What was typed into a form: a password as it is, everything else without blanks around it. */
export const formValues = (form: HTMLFormElement) =>
  Object.fromEntries([...new FormData(form)].map(([name, value]) => [name, name === 'senha' ? value : String(value).trim()])) as Record<
    string,
    string
  >;

/** Says something in the one line that speaks for all forms of a screen; an empty text takes it away. */
export function showFormMessage(place: HTMLElement, text: string, look: 'danger' | 'success' = 'danger') {
  const message = $('.form-message', place.closest('main, dialog') ?? place) as HTMLElement;
  message.className = `notice ${look} form-message`;
  message.hidden = !text;
  message.textContent = text;
}

/** Says what is wrong with a field and leads there. */
export function showFieldError(form: HTMLFormElement, name: string, text: string) {
  showFormMessage(form, text);
  const field = form.elements.namedItem(name) as HTMLInputElement;
  field.closest('details')?.setAttribute('open', '');
  field.ariaInvalid = 'true';
  field.focus();
  field.addEventListener('input', () => (field.ariaInvalid = null), { once: true });
}

/** Sends a form while its button says so. Whatever goes wrong is told, and all that was typed stays. */
export async function submitForm(form: HTMLFormElement, waiting: string, work: () => Promise<unknown>, done?: string) {
  const button = $<HTMLButtonElement>('.btn', form) as HTMLButtonElement;
  const label = button.textContent;
  showFormMessage(form, '');
  button.disabled = true;
  button.textContent = waiting;
  try {
    await work();
    button.textContent = done ?? label;
  } catch (error) {
    button.textContent = label;
    const field = error instanceof RequestFailure && error.data?.campo;
    if (field) showFieldError(form, String(field), failureText(error));
    else showFormMessage(form, failureText(error));
  }
  button.disabled = false;
}
