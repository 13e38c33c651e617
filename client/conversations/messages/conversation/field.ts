import { must } from '../../../shell/dom/query';
import { takeContext } from '../../contact';
import { view } from './view';

export const field = must<HTMLTextAreaElement>('#dm-chat-input', view);

/** Shows the send button in place of the microphone while there is something to send. */
export const prAtualizarEnviar = () => must('#pr-compose', view).classList.toggle('tem-texto', !!field.value.trim());

/** Suggests a first message, once, to whoever comes from a listing or a professional. Nothing is sent. */
export function prefillFromContext(peerSub: string) {
  const context = takeContext(peerSub);
  if (!context || field.value.trim()) return;
  const { id, title, price, name = '', pro } = context;
  field.value = pro
    ? `Olá ${name}! Vi seu perfil de ${title || 'serviços'} na Voralê e gostaria de mais informações / orçamento.`
    : `Olá! Tenho interesse no anúncio: ${title}${price ? ` (${price})` : ''} — ${location.origin}/anuncio/${id}`;
  prAtualizarEnviar();
}
