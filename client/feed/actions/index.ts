import { excerpt } from '../../../common/text';
import { showSignInHint } from '../../shell/account/guest';
import { copyWithToast, offerSystemShare } from '../../shell/device/share';
import { must } from '../../shell/dom/query';
import { sendToggle } from '../../shell/net/toggle';
import { isUnauthorized } from '../../shell/request';
import { state } from '../../shell/state';
import { cardsOf, showCount } from '../card/counts';
import { ajeitarContagemSalvos, drawSaveButton } from '../card/saved';
import type { Post } from '../records';
import { CONVITE_PAPO, linkDoPost } from '../share/links';
import { type Likes, toggleLike } from './like';

type Action = (post: Post, button: HTMLElement, card: HTMLElement) => unknown;

const actions = new Map<string, Action>([
  ['like', (post, button) => likePost(post, button)],
  ['save', save],
  ['share', async (_, __, card) => (state.user ? (await import('../share/sheet')).abrirCompartilhar(card) : showSignInHint('postar'))],
  ['link', copyLink],
  ['options', async (post, button) => (await import('./options')).openOptions(post, button)],
]);

/** Does what a button of a post's card is there for. */
export function actOnPost(button: HTMLElement) {
  const card = button.closest<HTMLElement>('[data-post-id]');
  const post = state.postsById.get(Number(card?.dataset.postId));
  if (card && post) return actions.get(button.dataset.do ?? '')?.(post, button, card);
}

/** A like or a save that failed has been rolled back, which says enough; only a session that has ended needs words. */
function inviteIfSignedOut(error: unknown) {
  if (isUnauthorized(error)) void showSignInHint();
}

/** Likes a post, or undoes that, on all its cards; `draw` does the same where it is shown in another way. */
export function likePost(
  { id, my_reaction, likes }: Pick<Post, 'id' | 'my_reaction' | 'likes'>,
  button: HTMLElement,
  draw?: (likes: Likes) => void,
) {
  return toggleLike({
    button,
    path: '/api/reactions',
    body: { postId: id, kind: 'like' },
    from: { liked: my_reaction === 'like', count: likes },
    draw({ liked, count }) {
      Object.assign(state.postsById.get(id) ?? {}, { my_reaction: liked ? 'like' : null, likes: count });
      for (const card of cardsOf(id)) must('[data-do="like"]', card).ariaPressed = String(liked);
      showCount(id, 'like', count);
      draw?.({ liked, count });
    },
  }).catch(inviteIfSignedOut);
}

function save({ id }: Post) {
  if (!state.user) return showSignInHint('curtir');
  const from = state.savedIds.has(id);
  return sendToggle({
    path: `/api/posts/${id}/save`,
    from,
    to: !from,
    draw(saved) {
      if (saved) state.savedIds.add(id);
      else state.savedIds.delete(id);
      for (const card of cardsOf(id)) drawSaveButton(card);
      ajeitarContagemSalvos();
    },
    confirmed: (reply: { saved: boolean }) => reply.saved,
  }).catch(inviteIfSignedOut);
}

const PHONE_AGENT = /mobile|android|iphone|ipad/i;
const COPIED_MARK_MS = 1600;

async function copyLink({ id, body }: Post, button: HTMLElement) {
  const url = linkDoPost(id);
  const quote = excerpt(body, 100);
  const text = quote ? `"${quote}" — Veja na Voralê: ${url}` : `Veja esta publicação na Voralê — ${CONVITE_PAPO} ${url}`;
  if (PHONE_AGENT.test(navigator.userAgent) && (await offerSystemShare({ title: 'Publicação na Voralê', text, url })) !== 'failed') return;
  if (!(await copyWithToast(text, 'Link copiado! Pronto para enviar no WhatsApp ✓', 'Não foi possível copiar o link.'))) return;
  button.classList.add('done');
  window.setTimeout(() => button.classList.remove('done'), COPIED_MARK_MS);
}
