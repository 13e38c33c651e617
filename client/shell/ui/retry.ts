import { must } from '../dom/query';
import { element, html } from '../html';
import { withBusyButton } from './busy-button';

/** What stands in place of something that could not be loaded: the text and "Tentar de novo", which is busy while `retry` runs. */
export function retryBlock(text: string, retry: () => unknown) {
  const block = element(html`
    <div class="empty retry"><p role="status">${text}</p><button type="button" class="btn quiet">Tentar de novo</button></div>`);
  const button = must<HTMLButtonElement>('button', block);
  button.addEventListener('click', () => withBusyButton(button, async () => retry()));
  return block;
}
