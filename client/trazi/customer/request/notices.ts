import { showSignInHint } from '../../../shell/account/guest';
import { must } from '../../../shell/dom/query';
import { avisosDisponiveis, enablePush } from '../../../shell/push';
import { state } from '../../../shell/state';
import { view } from './view';

const button = must<HTMLButtonElement>('#ride-avisos', view);

const isAllowed = () => 'Notification' in window && Notification.permission === 'granted';

/** Offers to ring when the driver arrives, until notices are allowed. */
export function traziAtualizarBotaoAvisos() {
  button.hidden = avisosDisponiveis() && isAllowed();
  button.textContent = '🔔 Avisar quando o motorista chegar';
}

export function traziLigarAvisos() {
  button.addEventListener('click', async () => {
    if (!state.user) return showSignInHint();
    button.disabled = true;
    button.textContent = 'Ativando…';
    const isOn = await enablePush();
    button.disabled = false;
    if (isOn || isAllowed()) traziAtualizarBotaoAvisos();
    else button.textContent = 'Avisos bloqueados — libere no navegador';
  });
}
