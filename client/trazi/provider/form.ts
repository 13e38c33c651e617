import { must } from '../../shell/dom/query';
import { failureText } from '../../shell/request';
import { withBusyButton } from '../../shell/ui/busy-button';

/** Shows how a form's last sending ended; an empty text hides it. */
export function showMessage(within: ParentNode, text: string, look = 'danger') {
  const message = must('.notice[role="status"]', within);
  message.className = `notice ${look}`;
  message.textContent = text;
  message.hidden = !text;
}

export const field = (form: HTMLFormElement, name: string) => form.elements.namedItem(name) as HTMLInputElement;

/** Sends a form once at a time. A failure stands in the form, and all that was typed stays. */
export function onSubmit(form: HTMLFormElement, submit: () => Promise<unknown>) {
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    showMessage(form, '');
    void withBusyButton(must<HTMLButtonElement>('button', form), submit, (error) => showMessage(form, failureText(error)));
  });
}
