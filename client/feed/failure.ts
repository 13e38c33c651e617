import { retryBlock } from '../shell/ui/retry';

/** Says in a small list that it could not be loaded. A block that says so already stays, with its focus. */
export function showLoadFailure(list: Element, retry: () => unknown) {
  if (!list.querySelector('.retry')) list.replaceChildren(retryBlock('Não foi possível carregar agora.', retry));
}
