import { tabStorage } from '../../shell/device/storage';
import { $ } from '../../shell/dom/query';
import { avisosDisponiveis, mayAskForPush, needsInstall, onPushChange, pedirAvisosNoMomento, subscriptionHere } from '../../shell/push';
import { state } from '../../shell/state';

export const PR_PUSH_BANNER_DISMISS_KEY = 'vorale.pr.push.banner.off';

onPushChange(atualizarBotaoPush);

/** When a conversation opens: asks for the push permission now, or at the first tap or key in it. */
export function armarAvisosNaConversa() {
  const view = $('#view-conversa');
  void pedirAvisosNoMomento();
  if (!view || !mayAskForPush() || view.dataset.avisos) return;
  view.dataset.avisos = 'armado';
  const once = new AbortController();
  const ask = () => {
    once.abort();
    void pedirAvisosNoMomento();
  };
  for (const gesture of ['pointerdown', 'keydown']) view.addEventListener(gesture, ask, { capture: true, signal: once.signal });
}

/** Paints the push buttons of a conversation and of the list, and the list's banner. */
export function atualizarBotaoPush() {
  const bell = $('#pr-push-btn');
  if (bell) bell.hidden = !(avisosDisponiveis() && state.user && Notification.permission === 'default');
  void atualizarBannerPushPapo();
}

export async function atualizarBannerPushPapo() {
  const bell = $('#pr-list-push-btn');
  const banner = $('#pr-push-banner');
  if (!bell && !banner) return;
  const possible = avisosDisponiveis() || needsInstall();
  const granted = avisosDisponiveis() && Notification.permission === 'granted';
  const subscribed = granted && !!(await subscriptionHere().catch(() => null));
  if (bell) {
    bell.hidden = !state.user || !possible;
    bell.ariaPressed = String(subscribed);
    bell.title = subscribed
      ? 'Avisos e ligações ativos mesmo com o app fechado (clique para testar)'
      : 'Ativar avisos e ligações com o app fechado';
  }
  if (!banner) return;
  banner.hidden = !state.user || subscribed || !possible || tabStorage.get(PR_PUSH_BANNER_DISMISS_KEY) === '1';
  if (banner.hidden) return;
  const [title, text, button] = bannerTexts();
  $('#pr-push-banner-title')?.replaceChildren(title);
  $('#pr-push-banner-sub')?.replaceChildren(text);
  const action = $('#pr-push-banner-btn');
  if (action) action.hidden = !button;
  action?.replaceChildren(button);
}

function bannerTexts(): [title: string, text: string, button: string] {
  if (needsInstall()) {
    return [
      'Receba ligações e mensagens com o app fechado',
      'No iPhone, toque em Compartilhar e escolha "Adicionar à Tela de Início" para ativar avisos.',
      'Como instalar',
    ];
  }
  if (Notification.permission === 'denied') {
    return [
      'Avisos bloqueados neste navegador',
      'Libere Notificações no cadeado da barra de endereço para receber ligações de voz e mensagens com o Voralê fechado.',
      '',
    ];
  }
  return [
    'Receba ligações e mensagens com o Voralê fechado',
    'Igual WhatsApp e Telegram: toque no celular na hora em que te chamarem no Devu Vave.',
    'Ativar agora',
  ];
}
