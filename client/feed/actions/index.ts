import { showSignInHint } from '../../shell/account/guest';
import { copyText, offerSystemShare } from '../../shell/device/share';
import { $ } from '../../shell/dom/query';
import { sendToggle } from '../../shell/net/toggle';
import { showError } from '../../shell/request';
import { markSaved } from '../../shell/session';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import type { Post } from '../records';
import { CONVITE_PAPO, excerpt, linkDoPost } from '../share/links';
import { cardsOf, celebrate, showCount } from './cards';
import './actions.css';

type Act = (post: Post, button: HTMLElement, card: HTMLElement) => unknown;

const acts = new Map<string, Act>([
  ['like', like],
  ['save', save],
  ['share', async (_, __, card) => (state.user ? (await import('../share/sheet')).abrirCompartilhar(card) : showSignInHint('postar'))],
  ['link', copyLink],
  ['options', async (post) => (await import('./options')).openOptions(post)],
]);

/** Does what a button of a post's card is there for. */
export function actOnPost(button: HTMLElement) {
  const card = button.closest<HTMLElement>('[data-post-id]');
  const post = state.postsById.get(Number(card?.dataset.postId));
  if (card && post) return acts.get(button.dataset.do ?? '')?.(post, button, card);
}

type Liking = Pick<Post, 'my_reaction' | 'likes'>;

function drawLike(id: number, { my_reaction, likes }: Liking) {
  Object.assign(state.postsById.get(id) ?? {}, { my_reaction, likes });
  for (const card of cardsOf(id)) ($('[data-do="like"]', card) as HTMLElement).ariaPressed = String(my_reaction === 'like');
  showCount(id, 'like', likes);
}

async function like({ id, my_reaction, likes }: Post, button: HTMLElement) {
  if (!state.user) return showSignInHint('curtir');
  const to: Liking = my_reaction ? { my_reaction: null, likes: Math.max(0, likes - 1) } : { my_reaction: 'like', likes: likes + 1 };
  if (to.my_reaction) celebrate(button);
  await sendToggle({
    path: '/api/reactions',
    body: { postId: id, kind: 'like' },
    from: { my_reaction, likes },
    to,
    draw: (liking) => drawLike(id, liking),
    confirmed: ({ reaction }: { reaction: 'like' | null }) => ({ ...to, my_reaction: reaction }),
  }).catch(showError);
}

function drawSaved(id: number, saved: boolean) {
  if (saved) state.savedIds.add(id);
  else state.savedIds.delete(id);
  for (const card of cardsOf(id)) markSaved($('[data-save]', card) as HTMLElement, saved);
}

async function save({ id }: Post) {
  if (!state.user) return showSignInHint('curtir');
  const from = state.savedIds.has(id);
  await sendToggle({
    path: `/api/posts/${id}/save`,
    from,
    to: !from,
    draw: (saved) => drawSaved(id, saved),
    confirmed: (reply: { saved: boolean }) => reply.saved,
  }).catch(showError);
}

const ON_PHONE = /mobile|android|iphone|ipad/i;

async function copyLink({ id, body }: Post, button: HTMLElement) {
  const url = linkDoPost(id);
  const said = excerpt(body, 100);
  const text = said ? `"${said}" — Veja na Voralê: ${url}` : `Veja esta publicação na Voralê — ${CONVITE_PAPO} ${url}`;
  if (ON_PHONE.test(navigator.userAgent)) {
    const ended = await offerSystemShare({ title: 'Publicação na Voralê', text, url });
    if (ended !== 'failed') return;
  }
  if (!(await copyText(text))) return avisoRapido('Não foi possível copiar o link.');
  avisoRapido('Link copiado! Pronto para enviar no WhatsApp ✓');
  button.classList.add('done');
  window.setTimeout(() => button.classList.remove('done'), 1600);
}
