import { must } from '../../shell/dom/query';
import { failureText } from '../../shell/request';
import { hideOnceEdited } from '../../shell/ui/form';

/** Shows how a form's last sending ended, until it is edited or sent again; an empty text hides it. */
export function showMessage(within: HTMLElement, text: string, look = 'danger') {
  const message = must('.notice[role="status"]', within);
  hideOnceEdited(message, within);
  message.className = `notice ${look}`;
  message.textContent = text;
  message.hidden = !text;
}

export const showFailure = (error: unknown, within: HTMLElement) => showMessage(within, failureText(error));

export const field = (form: HTMLFormElement, name: string) => form.elements.namedItem(name) as HTMLInputElement;
