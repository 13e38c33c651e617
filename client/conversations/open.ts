import { conversationPath } from '../../common/routes';
import { showSignInHint } from '../shell/account/guest';
import { isUnauthorized, post, refusalText } from '../shell/request';
import { navigateTo } from '../shell/router';
import { state } from '../shell/state';
import type { ConvAbertura } from './records';
import { prToast } from './toasts';

/** Goes to the conversation with somebody, which the server creates the first time. Resolves with whether it did. */
export async function abrirPapoCom(sub: string | undefined) {
  if (!sub) return false;
  if (!state.user) {
    void showSignInHint('papo');
    return false;
  }
  try {
    const { convId } = await post<ConvAbertura>('/api/conversations', { sub });
    await navigateTo(conversationPath(convId));
    return true;
  } catch (error) {
    if (isUnauthorized(error)) void showSignInHint('papo');
    else prToast(refusalText(error, 'Não foi possível abrir a conversa agora.'));
    return false;
  }
}
