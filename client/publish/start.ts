import { showSignInHint } from '../shell/account/guest';
import { $ } from '../shell/dom/query';
import { onTap } from '../shell/dom/taps';
import { state } from '../shell/state';
import { startField, text } from './field';

/** All that the field at the top of the feed grows into. It comes with the first touch, or once the first screen stands. */
export const loadComposer = () => import('./composer');

export function startComposer() {
  startField();
  text.addEventListener('focus', async () => (await loadComposer()).openComposer());
  onTap('.signed-in #composer button', async () => (await loadComposer()).press);
  onTap('.guest #composer', async () => () => showSignInHint('publicar'));

  // "Publicar" in the bottom bar leads to the feed, where a member goes on writing; a guest is invited.
  $('#nav-publish')?.addEventListener('click', (event) => {
    if (state.user) return requestAnimationFrame(() => text.focus());
    event.preventDefault();
    void showSignInHint('publicar');
  });
}
