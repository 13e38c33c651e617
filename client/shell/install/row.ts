import { pwaEhIOS } from '../device/platform';
import { $ } from '../dom/query';
import { avisoRapido } from '../toast';
import { hasOffer, isInstalled, onInstallChange, pwaInstalar } from './offer';

/** Draws the install row of the settings. */
function pwaDesenharBotao() {
  const button = $('#cfg-instalar-btn');
  const hint = $('#cfg-instalar-dica');
  if (!button || !hint) return;
  button.hidden = isInstalled();
  button.textContent = pwaEhIOS() && !hasOffer() ? 'Como instalar' : 'Instalar';
  hint.textContent = isInstalled()
    ? 'Instalado neste aparelho. ✔'
    : hasOffer()
      ? 'Um toque e o Voralê vira app neste aparelho.'
      : pwaEhIOS()
        ? 'No Safari: Compartilhar → “Adicionar à Tela de Início”.'
        : 'Abre em tela cheia, com ícone na tela e sem a barra do navegador.';
}

onInstallChange(pwaDesenharBotao);

/** Draws the row of the settings that installs the app, and makes its button work. */
export function pwaMontarInstalar() {
  pwaDesenharBotao();
  const button = $<HTMLButtonElement>('#cfg-instalar-btn');
  if (button) button.onclick = () => installFrom(button);
}

async function installFrom(button: HTMLButtonElement) {
  const { disparado } = await pwaInstalar(button);
  if (disparado) return;
  const instructions = pwaEhIOS()
    ? 'Compartilhar → Adicionar à Tela de Início'
    : 'No menu do navegador: “Instalar app” ou “Adicionar à tela inicial”.';
  avisoRapido(instructions, 5000);
}
