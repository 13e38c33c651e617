import { loadIcons } from '../../shell/boot/icons';
import { garantirScript } from '../../shell/boot/modules';
import { navigateTo, runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import type { MensagemSw } from '../../shell/worker/messages';
import { wasAnswered } from '../../shell/worker/tapped';

/** Acts on the service worker's messages about calls: one rings, has ended elsewhere, or its notification was tapped. */
export async function handleCallMessage(message: MensagemSw) {
  if (message.tipo === 'chamada') {
    await garantirScript('voz');
    await window.Voz?.aoReceberPush(message);
  } else if (message.tipo === 'chamada-encerrada') window.Voz?.encerrarPorPush(message.chamada);
  else if (message.tipo === 'abrir-chamada') {
    const path = message.url?.split('?')[0];
    if (path && path !== location.pathname) runIsolated(() => navigateTo(path));
    await openCall(message.chamada, message.acao === 'aceitar');
  }
}

/** Answers a call on whose notification "Atender" was tapped; any other rings on screen. */
async function openCall(id: number | string, answer: boolean) {
  // The call screen may be the first one, and the page fetches most icons only after that.
  if (!document.getElementById('i-phone')) runIsolated(loadIcons);
  await garantirScript('voz');
  await (answer ? window.Voz?.atenderPorId(id) : window.Voz?.mostrarChamadaPorId(id));
}

let handledUrl = false;

/** A tapped notification has opened the app, and the address says which call. */
export async function responderChamadaDaUrl() {
  const query = new URLSearchParams(location.search);
  const chamada = query.get('chamada');
  if (handledUrl || !state.user || !chamada) return;
  handledUrl = true;
  const acao = query.get('acao');
  query.delete('chamada');
  query.delete('acao');
  history.replaceState(history.state, '', location.pathname + (query.size ? `?${query}` : ''));
  // Anybody can send such a link: only a tap that the worker saw opens the microphone.
  await openCall(chamada, acao === 'aceitar' && (await wasAnswered(chamada).catch(() => false)));
}
