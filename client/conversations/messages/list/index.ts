import { plural, truncate } from '../../../../common/text';
import { must } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { onTap } from '../../../shell/dom/taps';
import { html, type Markup, put } from '../../../shell/html';
import { sessionKnown } from '../../../shell/session';
import { state } from '../../../shell/state';
import { avatar } from '../../../shell/ui/avatar';
import { icon } from '../../../shell/ui/icon';
import { emptyBlock } from '../../../shell/ui/list';
import { retryBlock } from '../../../shell/ui/retry';
import { carregarChamadasPendentes } from '../../calls';
import { fmtMsgTime, formatBadgeCount } from '../../format';
import { atualizarBannerPushPapo } from '../../notices/push-prompts';
import { PA_ICONE } from '../icons';
import { guestInvitation } from '../invitation';
import { renderPrMediaGuard } from '../media/pending';
import type { Conversation } from '../records';
import { dm } from '../state';
import { onSummary, pollDmBadge } from '../summary';
import { initContacts } from './contacts';
import { initPushControls } from './push-banner';
import { view } from './view';

const list = must('#dm-list', view);

initPapoRetoLista();

function initPapoRetoLista() {
  initContacts();
  initPushControls();

  const filters = must('#pr-filter-tabs', view);
  filters.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>('[data-filter]');
    if (!chosen) return;
    for (const chip of filters.querySelectorAll('[data-filter]')) chip.ariaPressed = String(chip === chosen);
    dm.filter = chosen.dataset.filter ?? 'todas';
    prRenderLista();
  });

  list.addEventListener('click', ({ target }) => {
    dm.fromList = state.view === 'mensagens' && !!(target as Element).closest('a');
  });

  // The floating button stands in for the header's once that has scrolled away.
  new IntersectionObserver((entries) => {
    must('#pr-fab', view).hidden = !!entries.at(-1)?.isIntersecting;
  }).observe(must('header', view));

  onTap('#pr-media-guard [data-mid]', async () => {
    const { openPrMediaViewer } = await import('../media/viewer');
    return ({ dataset }) => openPrMediaViewer(Number(dataset.mid));
  });

  onSummary((summary) => {
    if (summary) {
      dm.convs = summary.conversations;
      if (!view.hidden) prRenderLista();
      if (state.view === 'mensagens') renderPrMediaGuard(summary.siq);
    } else if (!dm.convs && !list.querySelector('.retry')) {
      list.replaceChildren(retryBlock('Suas conversas não chegaram agora.', loadConversas));
    }
  });
}

export async function showMensagensView() {
  void atualizarBannerPushPapo();
  void carregarChamadasPendentes();
  prRenderLista();
  await loadConversas();
}

/** Fetches the conversations; the summary listener draws them. */
export async function loadConversas() {
  await sessionKnown;
  if (state.user) await pollDmBadge(true);
  else put(list, guestInvitation);
}

const emptyState = (emoji: string, title: string, text: string, action?: Markup) =>
  html`<span aria-hidden="true">${emoji}</span><h3>${title}</h3><p class="meta">${text}</p>${action}`;

/** The only other "+" on a phone's screen publishes. */
const newConversationButton = html`<button class="btn" data-new-conversation>${icon('plus')}Chamar alguém</button>`;

/** Draws the conversations of the last reply that pass the filter. */
export function prRenderLista() {
  const all = dm.convs;
  if (!all) return;
  const onlyUnread = dm.filter === 'nao-lidas';
  const shown = onlyUnread ? all.filter(({ unread }) => unread > 0) : all;
  const unreadTotal = all.reduce((total, { unread }) => total + unread, 0);
  must('#pr-list-count', view).textContent = all.length ? plural(all.length, 'conversa', 'conversas') : '';
  Object.assign(must('#pr-unread-count', view), { textContent: formatBadgeCount(unreadTotal), hidden: !unreadTotal });

  const empty = onlyUnread
    ? emptyState('✅', 'Nada pendente', 'Você leu tudo por aqui.')
    : emptyState('💬', 'Nenhuma conversa ainda', 'Toque em + para chamar alguém no Devu Vave.', newConversationButton);
  redraw(list, shown.length ? html`${shown.map(prConvRow)}` : emptyBlock(empty));
}

const MEDIA_PREVIEWS: Partial<Record<string, string>> = { audio: '🎤 Nota de voz', image: '📷 Foto', file: '📄 Documento' };

function previewOf({ last_kind, last_body, last_opened_at }: Conversation) {
  const media = MEDIA_PREVIEWS[last_kind];
  return media ? `${media} · ${last_opened_at ? 'aberta' : 'visualização única'}` : truncate(last_body || 'Conversa iniciada', 70);
}

function prConvRow(conversation: Conversation) {
  const { id, peer_name, peer_handle, peer_picture, last_kind, last_sender, last_opened_at, last_at, unread, closed } = conversation;
  const mine = last_sender === state.user?.sub;
  const hasUnopenedMedia = !closed && !mine && last_kind !== 'text' && !last_opened_at;
  const isOpen = !dm.signal.aborted && dm.convId === id;
  return html`
    <a class="row ${unread > 0 && 'new'}" href="/devu-vave/${id}" ${isOpen && html`aria-current="page"`}>
      ${avatar(peer_name, peer_picture)}
      <span class="grow">
        <span class="cut"><b class="name"><bdi>${peer_name || 'Sem nome'}</bdi></b>${peer_handle && html` <span class="meta">@${peer_handle}</span>`}</span>
        <span class="meta cut">${mine && html`<i>Você: </i>`}<bdi>${previewOf(conversation)}</bdi></span>
      </span>
      <span class="end">
        <span class="meta">${fmtMsgTime(last_at)}</span>
        <span class="marks">${closed && html`<span class="meta" title="Conversa encerrada">${icon('lock', 'small')}</span>`}${hasUnopenedMedia && PA_ICONE.olho}${unread > 0 && html`<span class="count" aria-label="${unread} não ${unread === 1 ? 'lida' : 'lidas'}">${formatBadgeCount(unread)}</span>`}</span>
      </span>
    </a>`;
}
