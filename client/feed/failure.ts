import { isUnauthorized, RequestFailure, refusalText, showError } from '../shell/request';
import { avisoRapido } from '../shell/toast';
import { retryBlock } from '../shell/ui/retry';

/** `showError`, with `otherwise` in place of a bare "Erro 502" where the server failed without words of its own. */
export function showFailure(error: unknown, otherwise: string) {
  if (error instanceof RequestFailure && !isUnauthorized(error)) avisoRapido(refusalText(error, otherwise));
  else showError(error);
}

/** Says in a small list that it could not be loaded. A block that says so already stays, with its focus. */
export function showLoadFailure(list: Element, retry: () => unknown) {
  if (!list.querySelector('.retry')) list.replaceChildren(retryBlock('Não foi possível carregar agora.', retry));
}
