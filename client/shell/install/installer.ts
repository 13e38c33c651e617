import { pwaEhIOS, pwaRodandoComoApp } from '../device/platform';
import { $ } from '../dom/query';
import { element, put } from '../html';
import { enablePush } from '../push';
import type { DownloadInfo } from '../records';
import { runIsolated } from '../router';
import { showSheet } from '../sheet';
import { state } from '../state';
import view from './installer.html';
import { hasOffer, isInstalled, onInstallChange, pwaInstalar } from './offer';
import './installer.css';

type Tab = 'android' | 'ios';

const modal = element<HTMLDialogElement>(view);
document.body.append(modal);
const find = <E extends HTMLElement = HTMLButtonElement>(name: string) => $<E>(`#mba-${name}`, modal) as E;
const show = (name: string, shown: boolean) => {
  find(name).hidden = !shown;
};
const say = (name: string, text: string) => {
  find(name).textContent = text;
};

const agent = navigator.userAgent;
const isAndroid = /android/i.test(agent);
const isInOtherApp = /FBAN|FBAV|Instagram|WhatsApp|Line\/|TikTok|Snapchat|wv\)/i.test(agent);

/** Leads somebody through installing the app and letting it ring. */
export function abrirModalBaixarApp(tab: Tab = pwaEhIOS() ? 'ios' : 'android') {
  selectTab(tab);
  mbaMostrarStatus('');
  mbaAtualizarEstado();
  showSheet(modal);
  runIsolated(drawCode);
  runIsolated(readDownloads);
}

function selectTab(tab: Tab) {
  for (const one of ['android', 'ios']) {
    const button = find(`tab-${one}`);
    button.ariaSelected = String(one === tab);
    button.tabIndex = one === tab ? 0 : -1;
    show(`panel-${one}`, one === tab);
  }
}

/** On a computer, a code opens the same installer on the phone that is pointed at it. */
async function drawCode() {
  if (isAndroid || pwaEhIOS()) return;
  const { qrCode } = await import('../ui/qr');
  put(find('qr'), qrCode(`${location.origin}/?baixar=app`, 136, 'Código para abrir o instalador no celular'));
  show('qr-wrap', true);
}

async function readDownloads() {
  const info: DownloadInfo | null = await fetch('/api/app/download-info')
    .then((reply) => (reply.ok ? reply.json() : null))
    .catch(() => null);
  const { playStoreUrl, disponivel, url, tamanhoMB } = info?.android ?? {};
  link('btn-playstore', playStoreUrl);
  show('apk-alt', !playStoreUrl && !!disponivel);
  if (playStoreUrl) say('and-meta', 'Aplicativo oficial verificado na Google Play Store · Chamadas em tela cheia');
  else if (hasOffer())
    say(
      'and-meta',
      'Instalador oficial pronto! Toque abaixo para abrir a janela de confirmação do sistema (funciona até com Proteção Avançada).',
    );
  else say('and-meta', 'Instalação verificada pelo navegador (sem arquivo solto e sem bloqueio da Proteção Avançada).');
  find<HTMLAnchorElement>('btn-apk').href = url || '/baixar/vorale.apk';
  const size = tamanhoMB ? ` (${tamanhoMB} MB)` : '';
  say('btn-apk', `Pacote nativo alternativo: Vorale.apk${size} · só para aparelhos sem Proteção Avançada`);
  if (info?.ios?.appStoreUrl) link('btn-appstore', info.ios.appStoreUrl);
  mbaAtualizarEstado();
}

function link(name: string, address?: string) {
  find<HTMLAnchorElement>(name).href = address ?? '';
  show(name, !!address);
}

/** Says what has just happened, where it was tapped. */
function mbaMostrarStatus(text: string, warning = false) {
  say('status', text);
  find('status').className = `notice ${warning ? 'warning' : 'success'}`;
  show('status', !!text);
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
  show('instalado-badge', installed);
  show('btn-pwa-and', !installed && !!find('btn-playstore').hidden);
  say('btn-pwa-and', hasOffer() ? '📲 Instalar Voralê agora (1 toque)' : '📲 Instalar Voralê neste aparelho');

  const allowed = permission();
  const [text, button] = PERMISSION_TEXTS[allowed];
  say('perm-desc', text);
  say('btn-permissoes', button);
  show('btn-permissoes', !!button);
  show('perm-ok', allowed === 'granted');

  show('ios-perm-card', pwaEhIOS() && pwaRodandoComoApp() && allowed !== 'unsupported');
  show('btn-permissoes-ios', allowed !== 'granted');
  show('perm-ok-ios', allowed === 'granted');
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
  else mbaMostrarStatus(wayToInstall(), true);
}

function wayToInstall() {
  if (isInOtherApp)
    return 'Você abriu o Voralê dentro de outro app. Toque nos 3 pontinhos (⋮) lá em cima → "Abrir no Chrome" para liberar o instalador em 1 toque.';
  if (isAndroid)
    return 'Para instalar neste navegador: toque nos 3 pontinhos (⋮) lá em cima → "Instalar aplicativo" ou "Adicionar à tela inicial" e confirme.';
  return 'No computador (Chrome ou Edge): clique no ícone de instalar (⊕) na barra de endereço lá em cima e confirme.';
}

modal.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest('button');
  const tab = button?.dataset.mbaTab;
  if (tab) return selectTab(tab as Tab);
  if (!button || button.id === 'mba-fechar') return;
  button.after(find('status'));
  return button.id === 'mba-btn-pwa-and' ? install(button) : mbaSolicitarPermissoes(button);
});

modal.addEventListener('keydown', ({ key, target }) => {
  if ((target as Element).role !== 'tab' || !/^Arrow(Left|Right)$/.test(key)) return;
  const other = $('[role="tab"][aria-selected="false"]', modal);
  other?.click();
  other?.focus();
});
