import { conversationPath } from '../../../common/routes';
import type { ConvAbertura } from '../../conversations/records';
import { rememberPlace } from '../../shell/place';
import { failureText, get, post } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';

const READY = 'A conversa está pronta.';

/** Opens the conversation of a ride or an order. The server decides who may talk to whom, and until when. */
export async function abrirChatTrazi(path: string, body: object = {}) {
  const place = rememberPlace();
  try {
    const { convId } = await post<Partial<ConvAbertura>>(path, body);
    if (!convId) throw new Error('Não foi possível abrir a conversa.');
    await place.goOn(`/devu-vave/${convId}`, READY);
  } catch (error) {
    avisoRapido(failureText(error));
  }
}

/** Opens the provider's conversation with the service's central; the list of conversations where there is none. */
export async function abrirPapoVorale() {
  const place = rememberPlace();
  const { convId } = await get<Partial<ConvAbertura>>('/api/trazi/partner/papo').catch((): Partial<ConvAbertura> => ({}));
  await place.goOn(conversationPath(convId), READY);
}
