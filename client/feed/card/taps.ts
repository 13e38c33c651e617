import { onTap } from '../../shell/dom/taps';
import { navigateTo } from '../../shell/router';
import { sessionKnown } from '../../shell/session';

/** What handles its own taps inside a card; a tap on all the rest opens the post. */
const CONTROLS = 'a, button, input, textarea, select, label, summary, video, audio, [data-galeria], [data-sensivel], [data-comments]';
const MIDDLE_BUTTON = 1;

/** Makes every card work, wherever and whenever it is drawn. */
export function startPostTaps() {
  onTap('[data-post-id] button[data-do]', async () => {
    const [{ actOnPost }] = await Promise.all([import('../actions'), sessionKnown]); // a member's quick like is not a guest's
    return actOnPost;
  });
  document.addEventListener('click', openPost);
  document.addEventListener('auxclick', (event) => event.button === MIDDLE_BUTTON && openPost(event));
}

/** A card's text acts as a link, with the keys and the button that open a new tab. */
function openPost({ target, button, ctrlKey, metaKey }: MouseEvent) {
  const tapped = target as Element;
  const card = tapped.closest<HTMLElement>('[data-post-id]');
  if (!card || tapped.closest(CONTROLS) || String(getSelection())) return; // who selects a text wants to copy it
  const quoted = tapped.closest<HTMLElement>('[data-abrir-post]')?.dataset.abrirPost;
  if (!quoted && card.matches('.thread-card')) return; // that one is open
  const url = `/post/${quoted ?? card.dataset.postId}`;
  if (ctrlKey || metaKey || button === MIDDLE_BUTTON) window.open(url, '_blank', 'noopener');
  else void navigateTo(url);
}
