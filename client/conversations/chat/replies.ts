import { truncate } from '../../../common/text';
import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { icon } from '../../shell/ui/icon';

/** Rooms and groups, or direct messages. */
export type ChatKind = 'grupo' | 'dm';

/** The message that the next text will answer. */
export interface PendingReply {
  id: number;
  nome: string;
  texto: string;
}

export const chatResposta: Record<ChatKind, PendingReply | null> = { grupo: null, dm: null };

const FIELDS: Record<ChatKind, string> = { grupo: '#grupo-chat-input', dm: '#dm-chat-input' };
const BARS: Record<ChatKind, string> = { grupo: '#grupo-reply-bar', dm: '#pr-reply-bar' };
const HIGHLIGHT_MS = 1400;

/** The beginning of a message, on one line. */
export function chatTrecho(text: unknown, length = 90) {
  const line = String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim();
  const excerpt = truncate(line, length);
  return excerpt === line ? line : `${excerpt}…`;
}

/** Starts a reply to a message. */
export function chatCitar(kind: ChatKind, id: number, name: string, text: unknown) {
  chatResposta[kind] = { id: Number(id), nome: name || 'Mensagem', texto: chatTrecho(text) || '…' };
  chatBarraResposta(kind);
  $(FIELDS[kind])?.focus();
}

export function chatLimparResposta(kind: ChatKind) {
  chatResposta[kind] = null;
  chatBarraResposta(kind);
}

/** Draws the pending reply above the field. */
export function chatBarraResposta(kind: ChatKind) {
  const bar = $(BARS[kind]);
  if (!bar) return;
  const reply = chatResposta[kind];
  bar.hidden = !reply;
  put(
    bar,
    html`${
      reply &&
      html`<span aria-hidden="true">↩</span>
        <p class="grow"><b class="cut"><bdi>${reply.nome}</bdi></b><span class="meta cut">${reply.texto}</span></p>
        <button type="button" class="icon-btn" aria-label="Cancelar resposta">${icon('x')}</button>`
    }`,
  );
  $('button', bar)?.addEventListener('click', () => {
    chatLimparResposta(kind);
    $(FIELDS[kind])?.focus();
  });
}

/** Scrolls to a quoted message and highlights it, if it is drawn. */
export function chatIrPara(selector: string) {
  const message = $(selector);
  if (!message) return;
  message.scrollIntoView({ behavior: 'smooth', block: 'center' });
  message.classList.remove('chat-realce');
  void message.offsetWidth; // the reflow restarts the animation on a second tap
  message.classList.add('chat-realce');
  window.setTimeout(() => message.classList.remove('chat-realce'), HIGHLIGHT_MS);
}
