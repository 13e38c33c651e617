import { followKeyboard } from '../../../shell/dom/keyboard';
import { leaveLayers } from '../../../shell/dom/layers';
import { must } from '../../../shell/dom/query';
import { enablePush } from '../../../shell/push';
import type { Route } from '../../../shell/router';
import { state } from '../../../shell/state';
import { prCarregarChamadas } from '../../calls';
import { ligarVoz } from '../../calls/dial';
import { chatCitar, chatIrPara, chatLimparResposta } from '../../chat/replies';
import { armarAvisosNaConversa, atualizarBotaoPush } from '../../notices/push-prompts';
import { prToast } from '../../toasts';
import { loadConversas, prRenderLista } from '../list';
import { drawUploads, restoreUploads } from '../media/uploads';
import { prCancelarAudio } from '../media/voice';
import { dm } from '../state';
import { peerName } from './bubbles';
import { initCompose } from './compose';
import { prToggleDrawerOff } from './drawer';
import { prAtualizarEnviar } from './field';
import { outbox, startPollingMessages } from './messages';
import { clearPeer } from './peer';
import { view } from './view';

initPapoRetoChat();

function initPapoRetoChat() {
  initCompose();
  followKeyboard();
  must('#pr-back', view).addEventListener('click', backToList);
  must('#pr-call-btn', view).addEventListener('click', callPeer);
  must('#dm-messages', view).addEventListener('click', handleMessageTap);
  must('#pr-push-btn', view).addEventListener('click', async () => {
    await enablePush();
    atualizarBotaoPush();
  });
}

export async function showConversaView({ params, signal }: Route) {
  if (signal.aborted) return;
  const convId = Number(params.id);
  if (dm.fromList) history.replaceState({ ...history.state, fromList: true }, '');
  Object.assign(dm, { convId, signal, fromList: false });
  signal.addEventListener('abort', () => {
    prCancelarAudio();
    prToggleDrawerOff();
  });

  chatLimparResposta('dm');
  clearPeer();
  if (state.user) outbox.open(convId, signal);
  prAtualizarEnviar();
  drawUploads();
  if (state.user) void restoreUploads();
  atualizarBotaoPush();
  armarAvisosNaConversa();
  showListBeside();
  void prCarregarChamadas(convId);
  await startPollingMessages(convId, signal);
}

/** On a wide screen the list stands beside the conversation; a guest has none. */
function showListBeside() {
  const list = must('#view-mensagens');
  list.hidden = !state.user;
  if (dm.convs) prRenderLista();
  else if (!state.user || list.checkVisibility()) void loadConversas(); // on a phone the messages bring it along
}

/** Coming from the list, a step back in the history finds its scroll position; otherwise the link leads there. */
async function backToList(event: MouseEvent) {
  if (!history.state?.fromList || event.metaKey || event.ctrlKey || event.shiftKey) return;
  event.preventDefault();
  await leaveLayers();
  history.back();
}

async function callPeer() {
  if (!dm.peer) return;
  const { sub, name, picture, oficial } = dm.peer;
  if (oficial) return prToast('Perfil oficial da Voralê: fale por mensagem no Devu Vave.');
  if (!(await ligarVoz(sub, name, picture))) prToast(`Ligue para ${name || 'o contato'} pelo telefone.`);
}

async function handleMessageTap({ target }: MouseEvent) {
  const button = (target as Element).closest('button');
  const bubble = button?.closest<HTMLElement>('[data-id]');
  if (!button || !bubble) return;
  const { quote, media, kind, name } = button.dataset;
  if (quote) chatIrPara(`#dm-messages [data-id="${quote}"]`);
  else if (media) await (await import('../media/viewer')).openPrMediaViewer(Number(media), kind, name);
  else {
    const author = bubble.matches('.mine') ? state.user?.name || 'Você' : peerName();
    chatCitar('dm', Number(bubble.dataset.id), author, bubble.querySelector('.text')?.textContent);
  }
}
