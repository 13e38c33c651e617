import { part } from './view';

export const field = part<HTMLTextAreaElement>('dm-chat-input');

/** Shows the send button in place of the microphone while there is something to send. */
export const prAtualizarEnviar = () => part('pr-compose').classList.toggle('tem-texto', !!field.value.trim());

/** What was left by the screen from which somebody opened the conversation: something for sale, or a professional. */
interface ContextoDm {
  sub: string;
  id?: number;
  title?: string;
  price?: string;
  name?: string;
  pro?: boolean;
}

const CONTEXT = 'vorale.dm.contexto';

/** Writes the first words for whoever comes from a listing or a professional. Nothing is sent, and it happens once. */
export function prefill(peer: string) {
  const context = readContext();
  if (!context || context.sub !== peer) return;
  sessionStorage.removeItem(CONTEXT);
  if (field.value.trim()) return;
  const { id, title, price, name = '', pro } = context;
  field.value = pro
    ? `Olá ${name}! Vi seu perfil de ${title || 'serviços'} na Voralê e gostaria de mais informações / orçamento.`
    : `Olá! Tenho interesse no anúncio: ${title}${price ? ` (${price})` : ''} — ${location.origin}/anuncio/${id}`;
  prAtualizarEnviar();
}

function readContext(): ContextoDm | null {
  try {
    return JSON.parse(sessionStorage.getItem(CONTEXT) ?? 'null');
  } catch {
    return null; // whatever stands there is not ours
  }
}
