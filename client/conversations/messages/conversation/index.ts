import { followKeyboard } from '../../../shell/dom/keyboard';
import { leaveLayers } from '../../../shell/dom/layers';
import { enablePush } from '../../../shell/push';
import { state } from '../../../shell/state';
import { prCarregarChamadas } from '../../calls';
import { ligarVoz } from '../../calls/dial';
import { chatCitar, chatIrPara, chatLimparResposta } from '../../chat/replies';
import { prToast } from '../../format';
import { armarAvisosNaConversa, atualizarBotaoPush } from '../../notices/push-prompts';
import { loadConversas, prRenderLista } from '../list';
import { drawUploads } from '../media/uploads';
import { prCancelarAudio } from '../media/voice';
import { dm } from '../state';
import { peerName } from './bubbles';
import { startCompose } from './compose';
import { prToggleDrawerOff } from './drawer';
import { prAtualizarEnviar } from './field';
import { clearTalk, outbox, pollDmMessages } from './messages';
import { clearPeer } from './peer';
import { part } from './view';

startCompose();
followKeyboard();

part('pr-push-btn').addEventListener('click', async () => {
  await enablePush();
  atualizarBotaoPush();
});

part('pr-call-btn').addEventListener('click', async () => {
  if (!dm.peer) return;
  const { sub, name, picture, oficial } = dm.peer;
  if (oficial) return prToast('Perfil oficial da Voralê: fale por mensagem no Devu Vave.');
  if (!(await ligarVoz(sub, name, picture))) prToast(`Ligue para ${name || 'o contato'} pelo telefone.`);
});

// Whoever came from the list goes back to it, to where it was; for all others the link leads there.
part('pr-back').addEventListener('click', async (event) => {
  if (!history.state?.fromList || event.metaKey || event.ctrlKey || event.shiftKey) return;
  event.preventDefault();
  await leaveLayers();
  history.back();
});

part('dm-messages').addEventListener('click', async ({ target }) => {
  const tapped = target as Element;
  const bubble = tapped.closest<HTMLElement>('[data-id]');
  const quote = tapped.closest<HTMLElement>('[data-quote]');
  const file = tapped.closest<HTMLElement>('[data-media]');
  if (quote) chatIrPara(`#dm-messages [data-id="${quote.dataset.quote}"]`);
  else if (file) {
    const { media, kind, name } = file.dataset;
    await (await import('../media/viewer')).openPrMediaViewer(Number(media), kind, name);
  } else if (bubble && tapped.closest('.reply')) {
    const name = bubble.matches('.mine') ? state.user?.name || 'Você' : peerName();
    chatCitar('dm', Number(bubble.dataset.id), name, bubble.querySelector('.text')?.textContent);
  }
});

let timer = 0;

/** How often the conversation on screen asks for what is new, in milliseconds. */
const POLL = 2500;

/** Opens the conversation that the address names. */
export async function showConversaView(id: number) {
  if (state.view !== 'conversa') return; // somebody has gone on while the code came
  leaveConversa();
  if (dm.fromList) history.replaceState({ ...history.state, fromList: true }, '');
  dm.fromList = false;
  dm.convId = id || null;
  part('view-mensagens').hidden = !state.user; // beside it, where there is room for both; guests have none
  chatLimparResposta('dm');
  clearPeer();
  clearTalk();
  if (dm.convId && state.user) outbox.open(dm.convId);
  prAtualizarEnviar();
  drawUploads();
  atualizarBotaoPush();
  armarAvisosNaConversa();
  if (dm.convs) prRenderLista();
  else void loadConversas();
  void prCarregarChamadas(dm.convId);
  timer = window.setInterval(pollDmMessages, POLL);
  await pollDmMessages();
}

/** Stops what belongs to the conversation on screen: another one or another view follows. */
export function leaveConversa() {
  dm.opened++;
  window.clearInterval(timer);
  outbox.close();
  prCancelarAudio();
  prToggleDrawerOff();
}
