import { must } from '../../shell/dom/query';
import { withBusyButton } from '../../shell/ui/busy-button';
import { errorText, fieldAtFault } from './request';
import { toast } from './sheets';

/** Says something beside a form's button; trouble is red. An empty text takes it away. */
export function setNotice(notice: HTMLElement, text: string, isTrouble = false) {
  notice.textContent = text;
  notice.classList.toggle('trouble', isTrouble);
}

/** Runs `send` when the form is submitted, while its button waits. A failure is told in a toast and, if there is one, in `notice`; what was typed stays. */
export function onSubmit(
  form: HTMLFormElement,
  send: () => Promise<unknown>,
  { fallback, notice }: { fallback: string; notice?: HTMLElement },
) {
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void withBusyButton((event.submitter as HTMLButtonElement) ?? must('.btn', form), send, (error) => {
      const text = errorText(error, fallback);
      toast(text);
      if (notice) setNotice(notice, text, true);
      const field = fieldAtFault(error);
      if (field) (form.elements.namedItem(field) as HTMLElement | null)?.focus();
    });
  });
}

/**
 * Writes what is stored into a form. What somebody has changed there stays, so that a form can be brought up to date right
 * before it is sent: others work on the same values, and an old one would undo theirs. `form.reset()` takes the rest.
 */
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
