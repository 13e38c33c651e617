import { tabStorage } from '../../../shell/device/storage';
import { must } from '../../../shell/dom/query';
import { view } from './view';

export const field = must<HTMLTextAreaElement>('#dm-chat-input', view);

/** Shows the send button in place of the microphone while there is something to send. */
export const prAtualizarEnviar = () => must('#pr-compose', view).classList.toggle('tem-texto', !!field.value.trim());

/** Stored by the screen that opens a conversation about a listing or with a professional. */
interface ContextoDm {
  sub: string;
  id?: number;
  title?: string;
  price?: string;
  name?: string;
  pro?: boolean;
}

const CONTEXT_KEY = 'vorale.dm.contexto';

/** Suggests a first message, once, to whoever comes from a listing or a professional. Nothing is sent. */
export function prefillFromContext(peerSub: string) {
  const context = tabStorage.getJson<ContextoDm>(CONTEXT_KEY);
  if (context?.sub !== peerSub) return;
  tabStorage.remove(CONTEXT_KEY);
  if (field.value.trim()) return;
  const { id, title, price, name = '', pro } = context;
  field.value = pro
    ? `Olá ${name}! Vi seu perfil de ${title || 'serviços'} na Voralê e gostaria de mais informações / orçamento.`
    : `Olá! Tenho interesse no anúncio: ${title}${price ? ` (${price})` : ''} — ${location.origin}/anuncio/${id}`;
  prAtualizarEnviar();
}
