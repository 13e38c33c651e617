import { type Draft, keepDraft } from '../../shell/draft';
import { state } from '../../shell/state';
import { chatBarraResposta, chatResposta } from '../replies';
import type { Waiting } from './outbox';
import { dm } from './state';
import { part } from './view';

export const field = part<HTMLTextAreaElement>('dm-chat-input');

/** What somebody has written in the conversation on screen and not sent. */
let draft: Draft | undefined;

const nameOf = (conversation: number) => `conversa-${conversation}`;

/** Shows the send button in place of the microphone while there is something to send. */
export const prAtualizarEnviar = () => part('pr-compose').classList.toggle('tem-texto', !!field.value.trim());

/** Gives the field what was written in this conversation; each keeps its own. */
export function openField(conversation: number | null) {
  field.value = '';
  field.oninput = null;
  draft = state.user && conversation ? keepDraft(field, nameOf(conversation)) : undefined;
  prAtualizarEnviar();
}

/** Empties the field, and gives what names the write that takes its text along. A text that came back keeps its name. */
export function emptyField(body: string) {
  const before = draft?.rest as Waiting | undefined;
  draft?.drop();
  field.value = '';
  prAtualizarEnviar();
  return before?.body === body ? before.key : crypto.randomUUID();
}

/** Puts texts that could not be sent back to where they were written, before what stands there now. */
export function takeBack(conversation: number, texts: Waiting[]) {
  const here = dm.convId === conversation && draft;
  const place = here ? field : document.createElement('textarea');
  const kept = here || keepDraft(place, nameOf(conversation));
  place.value = [...texts.map(({ body }) => body), place.value].filter(Boolean).join('\n');
  kept.keep(texts[0]);
  if (!here) return;
  chatResposta.dm ??= texts[0]?.reply ?? null;
  chatBarraResposta('dm');
  prAtualizarEnviar();
}

/** A text that came back had arrived after all: only the answer to it was lost. */
export function forgetArrived(keys: string[]) {
  const back = draft?.rest as Waiting | undefined;
  if (back && keys.includes(back.key) && field.value === back.body) emptyField(back.body);
}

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
