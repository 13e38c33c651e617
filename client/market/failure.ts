import { element, html } from '../shell/html';
import { failureText, RequestFailure } from '../shell/request';
import { retryBlock } from '../shell/ui/retry';

/** Stands in place of something of the market that the server refused, or that could not be loaded. */
export function failureBlock(error: unknown, retry: () => unknown) {
  const back = html`<a class="btn" href="/feira">Voltar para a Feira</a>`;
  if (error instanceof RequestFailure) return element(html`<div class="empty"><p role="status">${failureText(error)}</p>${back}</div>`);
  const block = retryBlock(failureText(error), retry);
  block.append(element(back));
  return block;
}
