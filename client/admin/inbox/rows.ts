import { NOTICES } from '../../../common/notices';
import { html } from '../../shell/html';
import { avatar } from '../../shell/ui/avatar';
import { mark } from '../frame/pieces';
import type { ContatoPapo, ConversaPapo, MensagemPapo, NotificacaoPapo, PapoAberto } from '../records';

/** What a notice is about, in the staff's words. */
const PAPO_KIND: Record<string, string> = {
  dm: 'Devu Vave',
  dm_reply: 'Resposta no Devu Vave',
  conversation: 'Devu Vave',
  trazi: 'Trazi',
  corrida: 'Corrida no Trazi',
  entrega: 'Entrega no Trazi',
  pedido: 'Trazi',
  comment: 'Comentário',
  like: 'Curtida',
  follow: 'Novo seguidor',
  market: 'Viviz od Evoz',
  report: 'Denúncia',
  badge: 'Selo',
  account: 'Conta',
};

const phrases: Record<string, { phrase: string }> = NOTICES;
const kindLabel = (kind: string) => PAPO_KIND[kind] ?? phrases[kind]?.phrase ?? kind;

const clock = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });
const papoQuando = (ts?: number | null) => (ts ? clock.format(ts) : '—');

const FILE_ICONS: Record<string, string> = { image: '📷', audio: '🎤' };

const papoTexto = ({ kind = 'text', body, media_name }: MensagemPapo) =>
  kind === 'text' ? body : `${FILE_ICONS[kind] ?? '📄'} ${media_name || body || 'Arquivo'}`;

const handle = (username: string) => username && html` <span class="meta">@${username}</span>`;

export const conversationRow = (
  { id, peerName, peerUsername, peerPicture, lastBody, lastDeMim, unread }: ConversaPapo,
  isOpen: boolean,
) => html`
  <button class="row" data-conversa="${id}" ${isOpen && html`aria-current="true"`}>
    ${avatar(peerName, peerPicture)}
    <span class="grow"><span class="name cut"><bdi>${peerName}</bdi>${handle(peerUsername)}</span><span class="meta cut">${lastDeMim && 'Você: '}${lastBody || '—'}</span></span>
    ${unread > 0 && html`<span class="count" aria-label="${unread} não ${unread === 1 ? 'lida' : 'lidas'}">${unread}</span>`}
  </button>`;

export const contactRow = ({ sub, name, username, picture, conv_id, blocked_at }: ContatoPapo) => html`
  <button class="row" data-contato="${sub}" data-conv="${conv_id ?? 0}">
    ${avatar(name, picture)}
    <span class="grow"><span class="name cut"><bdi>${name || sub}</bdi>${handle(username)}</span><span class="meta">${blocked_at && 'conta bloqueada · '}${conv_id ? 'conversa já iniciada' : 'começar conversa'}</span></span>
  </button>`;

export const message = (one: MensagemPapo, { meuSub, dono, peer }: PapoAberto) => {
  const isOwn = one.sender_sub === meuSub;
  return html`<p class="message ${isOwn && 'own'}"><span class="meta"><bdi>${isOwn ? dono.name : peer.name}</bdi> · ${papoQuando(one.created_at)}</span>${papoTexto(one)}</p>`;
};

export const notificationLine = ({ kind, actor_name, actor_sub, text, entity, entity_id, created_at, read_at }: NotificacaoPapo) => html`
  <p>
    <span class="said">${!read_at && html`${mark('nova', 'good')} `}<b><bdi>${actor_name || actor_sub}</bdi></b> · ${kindLabel(kind)}${text && ` — ${text}`}</span>
    ${entity === 'conversation' && entity_id && html`<button class="btn small quiet" data-conversa="${entity_id}">abrir</button>`}
    <span class="meta">${papoQuando(created_at)}</span>
  </p>`;
