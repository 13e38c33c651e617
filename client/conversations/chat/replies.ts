import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import './replies.css';

/** The two kinds of chat: rooms and groups, and the messages between two people. */
export type Chat = 'grupo' | 'dm';

/** What each chat is answering, until it is sent. */
export const chatResposta: Record<Chat, { id: number; nome: string; texto: string } | null> = { grupo: null, dm: null };

const field: Record<Chat, string> = { grupo: '#grupo-chat-input', dm: '#dm-chat-input' };
const bar: Record<Chat, string> = { grupo: '#grupo-reply-bar', dm: '#pr-reply-bar' };

/** The beginning of a message, on one line. */
export function chatTrecho(text: unknown, length = 90) {
  const line = String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim();
  const letters = [...line]; // half an emoji is none
  return letters.length > length ? `${letters.slice(0, length).join('')}…` : line;
}

/** Starts an answer to one message. */
export function chatCitar(chat: Chat, id: number, name: string, text: unknown) {
  chatResposta[chat] = { id: Number(id), nome: name || 'Mensagem', texto: chatTrecho(text) || '…' };
  chatBarraResposta(chat);
  $(field[chat])?.focus();
}

export function chatLimparResposta(chat: Chat) {
  chatResposta[chat] = null;
  chatBarraResposta(chat);
}

/** Shows above the field what is being answered. */
export function chatBarraResposta(chat: Chat) {
  const place = $(bar[chat]);
  if (!place) return;
  const answered = chatResposta[chat];
  place.hidden = !answered;
  place.className = 'reply-bar';
  put(
    place,
    html`${
      answered &&
      html`<span aria-hidden="true">↩</span>
        <p class="grow"><b class="cut"><bdi>${answered.nome}</bdi></b><span class="meta cut">${answered.texto}</span></p>
        <button type="button" class="icon-btn" aria-label="Cancelar resposta">${icon('x')}</button>`
    }`,
  );
  $('button', place)?.addEventListener('click', () => {
    chatLimparResposta(chat);
    $(field[chat])?.focus();
  });
}

/** Goes to a message that is quoted, if it is there. */
export function chatIrPara(selector: string) {
  const message = $(selector);
  if (!message) return;
  message.scrollIntoView({ behavior: 'smooth', block: 'center' });
  message.classList.remove('chat-realce');
  void message.offsetWidth; // a second tap lights it up again
  message.classList.add('chat-realce');
  window.setTimeout(() => message.classList.remove('chat-realce'), 1400);
}
