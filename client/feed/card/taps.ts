import { onTap } from '../../shell/dom/taps';
import { navigateTo } from '../../shell/router';
import { sessionKnown } from '../../shell/session';

/** What does something of its own inside a card; a tap on all the rest opens the post. */
const OWN = 'a, button, input, textarea, select, label, summary, video, audio, [data-galeria], [data-sensivel], [data-comments]';

/** Makes every card work, wherever and whenever it is drawn. */
export function startPostTaps() {
  onTap('[data-post-id] button[data-do]', async () => {
    const [{ actOnPost }] = await Promise.all([import('../actions'), sessionKnown]); // a member's quick like is not a guest's
    return actOnPost;
  });

  document.addEventListener('click', ({ target }) => {
    const tapped = target as Element;
    const card = tapped.closest<HTMLElement>('[data-post-id]');
    if (!card || tapped.closest(OWN) || String(getSelection())) return; // who marks a text wants to copy it
    const quoted = tapped.closest<HTMLElement>('[data-abrir-post]');
    if (quoted) void navigateTo(`/post/${quoted.dataset.abrirPost}`);
    else if (!card.matches('.thread-card')) void navigateTo(`/post/${card.dataset.postId}`); // that one is open
  });
}
