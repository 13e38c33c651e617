import { element, html } from '../../shell/html';
import { failureText, RequestFailure } from '../../shell/request';
import { reopenView } from '../../shell/router';
import { retryBlock } from '../../shell/ui/retry';

/** What stands in place of a page that did not open: why, another try where that can help, and the way to the events. */
export function failureBlock(error: unknown, otherwise: string, wayOut: string) {
  const text = failureText(error) || otherwise;
  const isRefused = error instanceof RequestFailure && error.status < 500;
  const block = isRefused ? element(html`<div class="empty"><p>${text}</p></div>`) : retryBlock(text, reopenView);
  block.append(element(html`<a class="btn quiet" href="/eventos">${wayOut}</a>`));
  return block;
}
