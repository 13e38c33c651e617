import { navigateTo } from '../router';
import type { MensagemSw } from '../worker/messages';

/** Does what the background worker says: somebody wrote, or a notice was tapped. */
export async function handleWorkerMessage(message: MensagemSw | null) {
  if (message?.tipo === 'dm-chegou') window.tratarDmChegouDoSw?.(message);
  else if (message?.tipo === 'abrir-url' && message.url) await navigateTo(message.url);
}
