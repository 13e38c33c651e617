import { garantirScript } from '../boot/modules';
import { navigateTo, runIsolated } from '../router';
import type { MensagemSw } from '../worker/messages';
import { openCall } from './calls';

/** Does what the background worker says: somebody calls or wrote, or a notice was tapped. */
export async function handleWorkerMessage(message: MensagemSw | null) {
  if (message?.tipo === 'chamada') {
    await garantirScript('voz');
    window.Voz?.aoReceberPush?.(message);
  } else if (message?.tipo === 'chamada-encerrada') window.Voz?.encerrarPorPush?.(message.chamada);
  else if (message?.tipo === 'dm-chegou') window.tratarDmChegouDoSw?.(message);
  else if (message?.tipo === 'abrir-url' && message.url) await navigateTo(message.url);
  else if (message?.tipo === 'abrir-chamada') {
    const path = message.url?.split('?')[0];
    if (path && path !== location.pathname) runIsolated(() => navigateTo(path));
    await openCall(message.chamada, message.acao === 'aceitar');
  }
}
