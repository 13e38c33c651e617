import { conversationPath } from '../../common/routes';
import { showSignInHint } from '../shell/account/guest';
import { rememberPlace } from '../shell/place';
import { isUnauthorized, post, refusalText } from '../shell/request';
import { state } from '../shell/state';
import type { ConvAbertura } from './records';
import { prToast } from './toasts';

/** Goes to the conversation with somebody, which the server creates the first time. Resolves with whether it did. `from` is where they tapped. */
export async function abrirPapoCom(sub: string | undefined, from?: string) {
  const place = rememberPlace(undefined, from);
  if (!sub) return false;
  if (!state.user) {
    void showSignInHint('papo');
    return false;
  }
  try {
    const { convId } = await post<ConvAbertura>('/api/conversations', { sub });
    return await place.goOn(conversationPath(convId), 'A conversa está pronta.');
  } catch (error) {
    if (isUnauthorized(error)) void showSignInHint('papo');
    else prToast(refusalText(error, 'Não foi possível abrir a conversa agora.'));
    return false;
  }
}
