import { showSignInHint } from '../shell/account/guest';
import { onTap } from '../shell/dom/taps';
import { state } from '../shell/state';
import { startField, textField } from './field';

/** The open composer's code: loaded on the first tap, or once the first screen is drawn. */
export const loadComposer = () => import('./composer');

export function startComposer() {
  startField();
  textField.addEventListener('focus', async () => (await loadComposer()).openComposer());
  onTap('.signed-in #composer button', async () => (await loadComposer()).handleTap);
  onTap('.guest #composer', async () => () => showSignInHint('publicar'));

  // "Publicar" in the bottom bar leads to the feed, where the composer gets the focus; a guest is invited.
  document.addEventListener('click', (event) => {
    if (!(event.target as Element).closest('[data-publish]')) return;
    if (state.user) return requestAnimationFrame(() => textField.focus());
    event.preventDefault();
    void showSignInHint('publicar');
  });
}
