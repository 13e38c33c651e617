import { showSignInHint } from '../../shell/account/guest';
import { element, html } from '../../shell/html';
import { api, refusalText } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';

/** Begins a conversation with the network's own account, where it has one. Guests get no number. */
async function writeToVorale(): Promise<{ convId?: number } | null> {
  const { oficial } = await api<{ oficial?: { sub: string } | null }>('/api/vorale');
  return oficial?.sub ? api('/api/conversations', { method: 'POST', body: JSON.stringify({ sub: oficial.sub }) }) : null;
}

/** Opens a conversation with the network itself. */
export async function falarComVorale() {
  if (!state.user) return showSignInHint();
  try {
    const begun = await writeToVorale();
    if (begun?.convId) await navigateTo(`/devu-vave/${begun.convId}`);
    else avisoRapido(begun ? 'Não foi possível abrir a conversa.' : 'O contato da Voralê está indisponível agora.');
  } catch (error) {
    avisoRapido(refusalText(error, 'Não foi possível abrir a conversa.'));
  }
}

/** Where people order or hire, help is one tap away: in a small window, so that what they were doing stays open. */
export function initFabVorale() {
  if (!/^\/(profissionais|trazi|vezoruvaveru)/.test(location.pathname)) return;
  const button = element<HTMLButtonElement>(html`
    <button class="icon-btn floating" id="fab-vorale" title="Falar com a Voralê" aria-label="Falar com a Voralê">${icon('message-circle')}</button>`);
  document.body.append(button);
  button.addEventListener('click', async () => {
    // Browsers open a window only during the tap; its address follows when it is known.
    const small = window.open('', 'papo-vorale', 'popup,width=420,height=620,menubar=no,toolbar=no,location=no,status=no');
    try {
      const begun = await writeToVorale();
      const address = begun?.convId ? `/devu-vave/${begun.convId}` : '/devu-vave';
      if (!begun) {
        small?.close();
        avisoRapido('Contato indisponível agora.');
      } else if (small) small.location.href = address;
      else await navigateTo(address);
    } catch (error) {
      small?.close();
      avisoRapido(refusalText(error, 'Não foi possível abrir o Devu Vave agora.'));
    }
  });
}
