import { showSignInHint } from '../shell/account/guest';
import { api, RequestFailure } from '../shell/request';
import { navigateTo } from '../shell/router';
import { state } from '../shell/state';
import { avisoRapido } from '../shell/toast';

/** Goes to the conversation with somebody; the first time, there is none yet. */
export async function abrirPapoCom(sub: string | undefined) {
  if (!sub) return;
  if (!state.user) return showSignInHint();
  try {
    const { convId, error } = await api<{ convId?: number; error?: string }>('/api/conversations', {
      method: 'POST',
      body: JSON.stringify({ sub }),
    });
    if (error) avisoRapido(error);
    else await navigateTo(convId ? `/devu-vave/${convId}` : '/devu-vave');
  } catch (error) {
    avisoRapido(error instanceof RequestFailure ? error.message : 'Não foi possível abrir a conversa agora.');
  }
}
