import { fmtTime } from '../../../shell/format';
import { html } from '../../../shell/html';
import { avatar, profileUrl } from '../../../shell/ui/avatar';
import { icon } from '../../../shell/ui/icon';
import { chatTrecho } from '../../chat/replies';
import { messageText } from '../../chat/text';
import type { GroupMessage } from '../records';
import { currentIdentity } from './identity';

/** One message of a room. The person's own have neither author, time nor options. */
export function renderChatMsg(message: GroupMessage) {
  const { id, sender_sub, sender_name, sender_picture, apelido, body, created_at } = message;
  const content = html`${quote(message)}${messageText(body)}`;
  if (sender_sub === currentIdentity().sub)
    return html`<article class="message mine" data-id="${id}"><div class="bubble mine"><span class="only-read">Você:</span>${content}</div></article>`;
  return html`
    <article class="message" data-id="${id}" data-sub="${sender_sub}" data-name="${sender_name}" ${apelido === 1 && html`data-visitor`}>
      ${avatar(sender_name, sender_picture, { size: 'small' })}
      <div class="bubble">
        ${author(message)}${content}<time class="when" data-at="${created_at}">${fmtTime(created_at)}</time>
        <span class="beside">
          <button class="icon-btn soft" data-options aria-label="Opções da mensagem" aria-haspopup="dialog">${icon('ellipsis', 'small')}</button>
          <button class="icon-btn soft" data-reply title="Responder" aria-label="Responder">${icon('reply', 'small')}</button>
        </span>
      </div>
    </article>`;
}

function author({ sender_sub, sender_name, apelido }: GroupMessage) {
  const name = html`<bdi>${sender_name || 'Participante'}</bdi>`;
  return apelido === 1
    ? html`<span class="author">${name} <span class="tag">visitante</span></span>`
    : html`<a class="author" href="${profileUrl(sender_sub)}">${name}</a>`;
}

const quote = ({ reply_to, reply_name, reply_apelido, reply_body }: GroupMessage) =>
  reply_to &&
  html`<button class="quote" data-quote="${reply_to}"><span><b><bdi>${reply_name || 'Mensagem'}</bdi>${reply_apelido === 1 && html` <span class="tag">visitante</span>`}</b>${chatTrecho(reply_body) || '…'}</span></button>`;
