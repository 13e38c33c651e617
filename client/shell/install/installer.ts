import { ehAndroid, pwaEhIOS, pwaRodandoComoApp } from '../device/platform';
import { must } from '../dom/query';
import { element, put } from '../html';
import { enablePush } from '../push';
import type { DownloadInfo } from '../records';
import { get } from '../request';
import { runIsolated } from '../router';
import { showSheet } from '../sheet';
import { state } from '../state';
import { tabs } from '../ui/tabs';
import view from './installer.html';
import { hasOffer, isInstalled, onInstallChange, pwaInstalar } from './offer';
import './installer.css';

type Tab = 'android' | 'ios';

const modal = element<HTMLDialogElement>(view);
document.body.append(modal);
const part = <E extends HTMLElement = HTMLButtonElement>(name: string) => must<E>(`#mba-${name}`, modal);
const setVisible = (name: string, visible: boolean) => part(name).toggleAttribute('hidden', !visible);
const setText = (name: string, text: string) => part(name).replaceChildren(text);
const selectTab = tabs<Tab>(must('.tabs', modal));

const isInOtherApp = /FBAN|FBAV|Instagram|WhatsApp|Line\/|TikTok|Snapchat|wv\)/i.test(navigator.userAgent);

/** Leads somebody through installing the app and letting it ring. */
export function abrirModalBaixarApp(tab: Tab = pwaEhIOS() ? 'ios' : 'android') {
  selectTab(tab);
  mbaMostrarStatus('');
  mbaAtualizarEstado();
  showSheet(modal);
  runIsolated(drawQrCode);
  runIsolated(loadDownloadInfo);
}

/** On a computer, a code opens the same installer on the phone that is pointed at it. */
async function drawQrCode() {
  if (ehAndroid() || pwaEhIOS()) return;
  const { qrCode } = await import('../ui/qr');
  put(part('qr'), qrCode(`${location.origin}/?baixar=app`, 136, 'Código para abrir o instalador no celular'));
  setVisible('qr-wrap', true);
}

async function loadDownloadInfo() {
  const info = await get<DownloadInfo>('/api/app/download-info').catch(() => null); // the browser's own installer remains
  const { playStoreUrl, disponivel, url, tamanhoMB } = info?.android ?? {};
  setLink('btn-playstore', playStoreUrl);
  setVisible('apk-alt', !playStoreUrl && !!disponivel);
  if (playStoreUrl) setText('and-meta', 'Aplicativo oficial verificado na Google Play Store · Chamadas em tela cheia');
  else if (hasOffer())
    setText(
      'and-meta',
      'Instalador oficial pronto! Toque abaixo para abrir a janela de confirmação do sistema (funciona até com Proteção Avançada).',
    );
  else setText('and-meta', 'Instalação verificada pelo navegador (sem arquivo solto e sem bloqueio da Proteção Avançada).');
  part<HTMLAnchorElement>('btn-apk').href = url || '/baixar/vorale.apk';
  const size = tamanhoMB ? ` (${tamanhoMB} MB)` : '';
  setText('btn-apk', `Pacote nativo alternativo: Vorale.apk${size} · só para aparelhos sem Proteção Avançada`);
  if (info?.ios?.appStoreUrl) setLink('btn-appstore', info.ios.appStoreUrl);
  mbaAtualizarEstado();
}

function setLink(name: string, address?: string) {
  part<HTMLAnchorElement>(name).href = address ?? '';
  setVisible(name, !!address);
}

/** Shows the outcome of a step, under the button that was tapped. */
function mbaMostrarStatus(text: string, warning = false) {
  setText('status', text);
  part('status').className = `notice ${warning ? 'warning' : 'success'}`;
  setVisible('status', !!text);
}

const permission = (): keyof typeof PERMISSION_TEXTS => window.Notification?.permission ?? 'unsupported';

const PERMISSION_TEXTS = {
  granted: ['Tudo certo! Você receberá alertas de ligações e mensagens do Devu Vave.', ''],
  denied: [
    `As notificações foram bloqueadas neste navegador. Toque no cadeado ao lado do endereço ${location.host} → Permissões → Notificações → Permitir.`,
    '🔒 Notificações bloqueadas — ver como liberar',
  ],
  default: ['Libere as notificações para receber ligações de voz e mensagens do Devu Vave na hora.', '🔔 Permitir ligações e avisos'],
  unsupported: ['Este navegador não oferece suporte a notificações push. Abra o Voralê no Google Chrome.', ''],
} as const;

/** Draws both steps as they stand on this device. */
function mbaAtualizarEstado() {
  const installed = isInstalled() || !!window.__VORALE_NATIVE__;
  setVisible('instalado-badge', installed);
  setVisible('btn-pwa-and', !installed && !!part('btn-playstore').hidden);
  setText('btn-pwa-and', hasOffer() ? '📲 Instalar Voralê agora (1 toque)' : '📲 Instalar Voralê neste aparelho');

  const allowed = permission();
  const [text, button] = PERMISSION_TEXTS[allowed];
  setText('perm-desc', text);
  setText('btn-permissoes', button);
  setVisible('btn-permissoes', !!button);
  setVisible('perm-ok', allowed === 'granted');

  setVisible('ios-perm-card', pwaEhIOS() && pwaRodandoComoApp() && allowed !== 'unsupported');
  setVisible('btn-permissoes-ios', allowed !== 'granted');
  setVisible('perm-ok-ios', allowed === 'granted');
}

onInstallChange(mbaAtualizarEstado);

/** The second step: lets calls and messages reach this device. */
async function mbaSolicitarPermissoes(button: HTMLButtonElement) {
  if (permission() === 'denied')
    return mbaMostrarStatus(
      `Toque no ícone de cadeado/ajustes ao lado de ${location.host} lá em cima → Permissões → Notificações → Permitir.`,
      true,
    );
  button.disabled = true;
  try {
    if (state.user) {
      const on = await enablePush();
      if (on) mbaMostrarStatus('✔ Permissões ativadas! Ligações e mensagens do Devu Vave vão tocar neste aparelho.');
      else mbaMostrarStatus('Permissão de avisos não foi liberada. Você pode liberar quando quiser em Configurações.', true);
    } else if ((await Notification.requestPermission()) === 'granted')
      mbaMostrarStatus('✔ Permissão de avisos liberada! Entre na sua conta para ativar as chamadas do Devu Vave.');
    else mbaMostrarStatus('Permissão de avisos não liberada.', true);
  } catch {
    mbaMostrarStatus('Não foi possível pedir a permissão agora. Tente novamente pelo Google Chrome.', true);
  }
  button.disabled = false;
  mbaAtualizarEstado();
}

/** The first step: the browser's own question, or how to do it in this browser. */
async function install(button: HTMLButtonElement) {
  const { disparado, aceito } = await pwaInstalar(button);
  if (aceito)
    mbaMostrarStatus('✔ Instalação iniciada! Em poucos segundos o ícone do Voralê aparece na tela inicial. Agora ative o Passo 2 abaixo.');
  else if (disparado) mbaMostrarStatus('Instalação cancelada. Você pode tocar no botão novamente quando quiser.', true);
  else mbaMostrarStatus(installInstructions(), true);
}

function installInstructions() {
  if (isInOtherApp)
    return 'Você abriu o Voralê dentro de outro app. Toque nos 3 pontinhos (⋮) lá em cima → "Abrir no Chrome" para liberar o instalador em 1 toque.';
  if (ehAndroid())
    return 'Para instalar neste navegador: toque nos 3 pontinhos (⋮) lá em cima → "Instalar aplicativo" ou "Adicionar à tela inicial" e confirme.';
  return 'No computador (Chrome ou Edge): clique no ícone de instalar (⊕) na barra de endereço lá em cima e confirme.';
}

modal.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('button.btn');
  if (!button) return;
  button.after(part('status'));
  return button.id === 'mba-btn-pwa-and' ? install(button) : mbaSolicitarPermissoes(button);
});
