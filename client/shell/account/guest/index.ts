import { state } from '../../state';
import { irParaEntrar } from '../return';

/** What an invitation to join says. */
export interface Invitation {
  ico: string;
  titulo: string;
  desc: string;
}

/** What somebody wants who meets an invitation in these views; in all others they want to react. */
const REASONS: Record<string, string> = {
  flash: 'flash',
  vovovo: 'vovovo',
  feira: 'papo',
  anuncio: 'papo',
  profissionais: 'papo',
  mensagens: 'papo',
  conversa: 'papo',
};

/** Invites a guest to join: for one of the reasons that `invitation.ts` knows, with a sentence of the caller's, or with all of the words. */
export async function abrirModalCadastro(motivo?: string | Invitation) {
  try {
    (await import('./invitation')).showInvitation(motivo);
  } catch {
    await irParaEntrar(); // without a line its code cannot come, and the sign-in screen says so
  }
}

/** What a screen calls when a guest tries something that needs an account. */
export const showSignInHint = (motivo?: string) => abrirModalCadastro(motivo || REASONS[state.view] || 'curtir');

/** Whether this guest chose to read on, until the page is loaded anew. */
let guestFeedLiberado = false;
const GUEST_POSTS = 8;

/**
 * How many posts the feed shows before it asks to join. Until the session has answered nobody counts as a guest: draw no
 * more than the first screen before that, or a guest sees posts go.
 */
export const postsBeforeWall = () => (document.body.classList.contains('guest') && !guestFeedLiberado ? GUEST_POSTS : Infinity);

/** Ends a guest's feed with an invitation; `more` loads the next posts for those who read on without. Its place under the list is then taken. */
export async function renderSoftWallPraca(feed: HTMLElement, more: () => unknown) {
  const { showWall } = await import('../../../feed/guest/in-feed');
  showWall(feed, () => {
    guestFeedLiberado = true;
    return more();
  });
}

/** Shows a guest, between the first posts, what else the town has. */
export const inserirVitrineEcoNoFeed = async (feed: HTMLElement) => (await import('../../../feed/guest/in-feed')).showTown(feed);
