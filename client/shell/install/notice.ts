import { pwaEhIOS } from '../device/platform';
import { deviceStorage } from '../device/storage';
import { must } from '../dom/query';
import { element, html, put } from '../html';
import { avisoRapido, showBar } from '../toast';
import { icon } from '../ui/icon';
import { hasOffer, isInstalled, onInstallChange, pwaInstalar } from './offer';
import './notice.css';

const PWA_AVISO_KEY = 'vorale-instalar-dispensado';
const PWA_AVISO_DIAS = 30;
const PHONE = matchMedia('(width <= 820px)');

/** Whether somebody said "Agora não" in the last weeks. */
function pwaAvisoDispensado() {
  const elapsedMs = Date.now() - Date.parse(deviceStorage.get(PWA_AVISO_KEY) ?? '');
  if (elapsedMs < PWA_AVISO_DIAS * 24 * 3_600_000) return true;
  deviceStorage.remove(PWA_AVISO_KEY);
  return false;
}

/** An iPhone makes no offer, and somebody has to say how it is done. */
const pwaAvisoCabivel = () => PHONE.matches && !isInstalled() && (hasOffer() || pwaEhIOS()) && !pwaAvisoDispensado();

let pwaAvisoEsconder = () => {};

const notice = element(html`
  <section id="pwa-aviso" aria-label="Instalar o Voralê">
    <img src="/favicon.svg" alt="" width="32" height="32">
    <p></p>
    <button class="btn small" id="pwa-aviso-instalar"></button>
    <button class="icon-btn soft" id="pwa-aviso-dispensar" aria-label="Agora não" title="Agora não">${icon('x')}</button>
  </section>`);
const installButton = must<HTMLButtonElement>('#pwa-aviso-instalar', notice);

/** Invites people with a phone to install the app, where they can. */
export function pwaAvisoMostrar() {
  if (!pwaAvisoCabivel()) return;
  const [title, text, button] = pwaEhIOS()
    ? ['Receber avisos no iPhone', 'Os avisos só começam depois de instalar: Compartilhar → Adicionar à Tela de Início.', 'Como instalar']
    : ['Levar o Voralê no bolso', 'Instale e abra sem a barra do navegador.', 'Instalar'];
  put(must('p', notice), html`<b>${title}</b><span class="meta">${text}</span>`);
  installButton.textContent = button;
  pwaAvisoEsconder = showBar(notice);
}

onInstallChange(() => isInstalled() && pwaAvisoEsconder());

installButton.addEventListener('click', async () => {
  const { disparado } = await pwaInstalar(installButton);
  if (!disparado && pwaEhIOS())
    avisoRapido('No Safari: toque em Compartilhar → “Adicionar à Tela de Início”. Os avisos começam depois de instalar.', 8000);
  pwaAvisoEsconder();
});

must('#pwa-aviso-dispensar', notice).addEventListener('click', () => {
  pwaAvisoEsconder();
  deviceStorage.set(PWA_AVISO_KEY, new Date().toISOString());
});
