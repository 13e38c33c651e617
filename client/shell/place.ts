import { must } from './dom/query';
import { element, html } from './html';
import { navigateTo, onNavigation } from './router';
import { announce, showBar } from './toast';
import { icon } from './ui/icon';

/** The links that wait in a corner, by the path that they lead to. */
const links = new Map<string, () => void>();

function removeLink(path: string) {
  links.get(path)?.();
  links.delete(path);
}
onNavigation(removeLink);

/** It stays until somebody goes there or closes it: they may be looking at another app. */
function showLink(text: string, address: string) {
  const { pathname } = new URL(address, location.origin);
  removeLink(pathname);
  const bar = element(html`
    <p class="toast">${text} <a href="${address}">Abrir</a><button class="icon-btn" aria-label="Fechar">${icon('x')}</button></p>`);
  must('button', bar).addEventListener('click', () => removeLink(pathname));
  links.set(pathname, showBar(bar));
  announce(text);
}

let lastInput: Event | undefined;
addEventListener('input', (event) => (lastInput = event), true);

/**
 * Remembers where somebody taps something whose answer may take half a minute. Whoever has gone on by then is told where they are,
 * with a link, and is left there. What is still typed in the `form` that was sent is no sign of that.
 */
export function rememberPlace(form?: HTMLElement, address = location.pathname + location.search) {
  const inputBefore = lastInput;
  const isLeft = () => location.pathname + location.search !== address;
  const isWriting = () => lastInput !== inputBefore && !form?.contains(lastInput?.target as Node);
  return {
    /** Says what came of it, if they have left. False where they are still here, and the view says it. */
    tellElsewhere(text: string) {
      const isElsewhere = isLeft();
      if (isElsewhere) showLink(text, address);
      return isElsewhere;
    },
    /** Opens what came of it, unless they have gone on or write something. Resolves with whether it did. */
    async goOn(target: string, text: string, open: (address: string) => unknown = navigateTo) {
      const isFree = !isLeft() && !isWriting();
      if (isFree) await open(target);
      else showLink(text, target);
      return isFree;
    },
  };
}
