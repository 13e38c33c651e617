import { fmtTime } from '../../../../common/dates';
import { emojiBandeiras } from '../../../shell/format';
import { html } from '../../../shell/html';
import { state } from '../../../shell/state';
import { firstLetter } from '../../../shell/ui/avatar';
import { chatTrecho } from '../../chat/replies';
import type { GroupMessage } from '../records';
import { speaker } from './identity';

/** One message of a room: who said it, what it answers, and what can be done about it. */
export function renderChatMsg(message: GroupMessage) {
  const { id, sender_sub, sender_name, sender_picture, apelido, body, created_at } = message;
  const mine = sender_sub === speaker().key;
  const visitor = apelido === 1;
  return html`
    <article class="said ${mine && 'mine'}" data-id="${id}" data-sub="${sender_sub}" data-name="${sender_name}">
      ${!mine && html`<span class="avatar" aria-hidden="true">${sender_picture ? html`<img src="${sender_picture}" alt="" width="28" height="28" loading="lazy">` : firstLetter(sender_name)}</span>`}
      <div class="bubble ${mine && 'mine'}">
        ${!mine && author(message, visitor)}${quote(message)}<span class="text">${emojiBandeiras(html`${body}`)}</span>
      </div>
      ${
        !mine &&
        html`<p class="acts"><time data-at="${created_at}">${fmtTime(created_at)}</time><button data-act="reply" title="Responder" aria-label="Responder">↩</button><button data-act="report" title="Denunciar" aria-label="Denunciar">🚩</button>${
          !visitor && state.user && html`<button data-act="block">Bloquear</button>`
        }</p>`
      }
    </article>`;
}

const author = ({ sender_sub, sender_name }: GroupMessage, visitor: boolean) =>
  visitor
    ? html`<span class="by"><bdi>${sender_name || 'Participante'}</bdi> <span class="tag">visitante</span></span>`
    : html`<a class="by" href="/perfil?u=${encodeURIComponent(sender_sub)}"><bdi>${sender_name || 'Participante'}</bdi></a>`;

const quote = ({ reply_to, reply_name, reply_body }: GroupMessage) =>
  reply_to &&
  html`<button class="quote" data-quote="${reply_to}"><span><b><bdi>${reply_name || 'Mensagem'}</bdi></b>${chatTrecho(reply_body) || '…'}</span></button>`;
