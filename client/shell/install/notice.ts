import { pwaEhIOS } from '../device/platform';
import { $ } from '../dom/query';
import { element, html, put } from '../html';
import { avisoRapido, showBar } from '../toast';
import { hasOffer, isInstalled, onInstallChange, pwaInstalar } from './offer';
import './notice.css';

const PWA_AVISO_KEY = 'vorale-instalar-dispensado';
const PWA_AVISO_DIAS = 30;
const PHONE = matchMedia('(width <= 820px)');

/** Whether somebody said "Agora não" in the last weeks. */
function pwaAvisoDispensado() {
  const since = Date.now() - Date.parse(localStorage.getItem(PWA_AVISO_KEY) ?? '');
  if (since < PWA_AVISO_DIAS * 24 * 3_600_000) return true;
  localStorage.removeItem(PWA_AVISO_KEY);
  return false;
}

/** An iPhone makes no offer, and somebody has to say how it is done. */
const pwaAvisoCabivel = () => PHONE.matches && !isInstalled() && (hasOffer() || pwaEhIOS()) && !pwaAvisoDispensado();

let pwaAvisoEsconder = () => {};

const notice = element(html`
  <section id="pwa-aviso" aria-label="Instalar o Voralê">
    <img src="/favicon.svg" alt="" width="44" height="44">
    <p></p>
    <div><button class="btn small" id="pwa-aviso-instalar"></button><button class="btn quiet small" id="pwa-aviso-dispensar">Agora não</button></div>
  </section>`);
const install = $<HTMLButtonElement>('#pwa-aviso-instalar', notice) as HTMLButtonElement;

/** Invites people with a phone to install the app, where they can. */
export function pwaAvisoMostrar() {
  if (!pwaAvisoCabivel()) return;
  const [title, text, button] = pwaEhIOS()
    ? ['Receber avisos no iPhone', 'Os avisos só começam depois de instalar: Compartilhar → Adicionar à Tela de Início.', 'Como instalar']
    : ['Levar o Voralê no bolso', 'Instale e abra sem a barra do navegador.', 'Instalar'];
  put($('p', notice) as HTMLElement, html`<b class="name">${title}</b><span class="meta">${text}</span>`);
  install.textContent = button;
  pwaAvisoEsconder = showBar(notice);
}

onInstallChange(() => isInstalled() && pwaAvisoEsconder());

install.addEventListener('click', async () => {
  const { disparado } = await pwaInstalar(install);
  if (!disparado && pwaEhIOS())
    avisoRapido('No Safari: toque em Compartilhar → “Adicionar à Tela de Início”. Os avisos começam depois de instalar.', 8000);
  pwaAvisoEsconder();
});

$('#pwa-aviso-dispensar', notice)?.addEventListener('click', () => {
  pwaAvisoEsconder();
  localStorage.setItem(PWA_AVISO_KEY, new Date().toISOString());
});
