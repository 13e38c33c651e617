import { errorText, fieldAtFault } from './request';
import { toast } from './sheets';

/** Says something beside a form's button; trouble is red. An empty text takes it away. */
export function setNotice(notice: HTMLElement, text: string, isTrouble = false) {
  notice.textContent = text;
  notice.classList.toggle('trouble', isTrouble);
}

/** Tells a form's failure in a toast and, if there is one, in `notice`, and leads to the field that it is about. */
export const showFailure = (fallback: string, notice?: HTMLElement) => (error: unknown, form: HTMLFormElement) => {
  const text = errorText(error, fallback);
  if (notice) setNotice(notice, text, true);
  if (!notice?.closest('dialog')) toast(text); // it would cover the buttons of a sheet, where the notice stands in view
  const field = fieldAtFault(error);
  if (field) (form.elements.namedItem(field) as HTMLElement | null)?.focus();
};

/** Writes what is stored into a form, as if it was drawn so. What somebody has changed there stays, until `form.reset()`. */
export function showStored(form: HTMLFormElement, values: Record<string, string | number | boolean>) {
  for (const [name, value] of Object.entries(values)) {
    const field = form.elements.namedItem(name);
    if (field instanceof HTMLSelectElement) for (const option of field.options) option.defaultSelected = option.value === value;
    else if (field instanceof HTMLInputElement && typeof value === 'boolean') field.defaultChecked = value;
    else if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.defaultValue = String(value);
  }
}

/** What was typed, as it was typed. */
export const valuesOf = (form: HTMLFormElement) => Object.fromEntries(new FormData(form)) as Record<string, string>;

/** Runs `search` after a pause in the typing. */
export function onTyping(field: HTMLInputElement, pauseMs: number, search: () => unknown) {
  let timer = 0;
  field.addEventListener('input', () => {
    window.clearTimeout(timer);
    timer = window.setTimeout(search, pauseMs);
  });
}
