import { must } from '../../dom/query';
import { element, html } from '../../html';
import { state } from '../../state';
import { showBar } from '../../toast';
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
    await irParaEntrar(); // without a connection its code cannot be fetched, and the sign-in screen says so
  }
}

/** What a screen calls when a guest tries something that needs an account. */
export const showSignInHint = (motivo?: string) => abrirModalCadastro(motivo || REASONS[state.view] || 'curtir');

/** Says that the page's account is signed out on this device, until the returned function is called. */
export function showSignedOut() {
  const bar = element(html`<p class="toast" role="status">Você saiu da sua conta neste aparelho. <button>Entrar</button></p>`);
  must('button', bar).addEventListener('click', () => irParaEntrar());
  return showBar(bar);
}
