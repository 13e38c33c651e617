import { conversationPath } from '../../../common/routes';
import { showSignInHint } from '../../shell/account/guest';
import { element, html } from '../../shell/html';
import { rememberPlace } from '../../shell/place';
import { get, post, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';

const READY = 'A conversa com a Voralê está pronta.';

/** Begins a conversation with the network's own account, where it has one. */
async function startOfficialConversation(): Promise<{ convId?: number } | null> {
  const { oficial } = await get<{ oficial?: { sub: string } | null }>('/api/vorale');
  return oficial?.sub ? post('/api/conversations', { sub: oficial.sub }) : null;
}

/** Opens a conversation with the network itself. */
export async function falarComVorale() {
  if (!state.user) return showSignInHint();
  const place = rememberPlace();
  try {
    const conversation = await startOfficialConversation();
    if (conversation?.convId) await place.goOn(`/devu-vave/${conversation.convId}`, READY);
    else avisoRapido(conversation ? 'Não foi possível abrir a conversa.' : 'O contato da Voralê está indisponível agora.');
  } catch (error) {
    showError(error, 'Não foi possível abrir a conversa.');
  }
}

/** Where people order or hire, help is one tap away: in a small window, so that what they were doing stays open. */
export function initFabVorale() {
  if (!/^\/(profissionais|trazi|vezoruvaveru)/.test(location.pathname)) return;
  const button = element<HTMLButtonElement>(html`
    <button class="icon-btn floating" id="fab-vorale" title="Falar com a Voralê" aria-label="Falar com a Voralê">${icon('message-circle')}</button>`);
  document.body.append(button);
  button.addEventListener('click', async () => {
    if (!state.user) return showSignInHint();
    // Browsers open a window only during the tap; its address follows when it is known.
    const place = rememberPlace();
    const popup = window.open('', 'papo-vorale', 'popup,width=420,height=620,menubar=no,toolbar=no,location=no,status=no');
    try {
      const conversation = await startOfficialConversation();
      const address = conversationPath(conversation?.convId);
      if (!conversation) {
        popup?.close();
        avisoRapido('Contato indisponível agora.');
      } else if (popup) popup.location.href = address;
      else await place.goOn(address, READY);
    } catch (error) {
      popup?.close();
      showError(error, 'Não foi possível abrir o Devu Vave agora.');
    }
  });
}
