import { must } from '../dom/query';
import { element, html } from '../html';
import { refusalText, wasAnswered } from '../request';
import { withBusyButton } from './busy-button';

/** What stands in place of something that could not be loaded: the text and "Tentar de novo", which is busy while `retry` runs. */
export function retryBlock(text: string, retry: () => unknown) {
  const block = element(html`
    <div class="empty retry"><p role="status">${text}</p><button type="button" class="btn quiet">Tentar de novo</button></div>`);
  const button = must<HTMLButtonElement>('button', block);
  button.addEventListener('click', () => withBusyButton(button, async () => retry()));
  return block;
}

/** Where somebody goes on who found nothing. */
export interface WayOut {
  href: string;
  label: string;
}

/** What stands in place of a page of something that does not exist, or not any more. */
export const missingBlock = (text: string, { href, label }: WayOut) =>
  element(html`<div class="empty"><p role="status">${text}</p><a class="btn" href="${href}">${label}</a></div>`);

/**
 * What stands in place of a page that did not open: the server's refusal, or another try where that can help; and the way out.
 * `otherwise` is for a failure without the server's own words.
 */
export function failureBlock(error: unknown, retry: () => unknown, { href, label }: WayOut, otherwise?: string) {
  const text = refusalText(error, otherwise);
  if (wasAnswered(error)) return missingBlock(text, { href, label });
  const block = retryBlock(text, retry);
  block.append(element(html`<a class="btn" href="${href}">${label}</a>`));
  return block;
}
