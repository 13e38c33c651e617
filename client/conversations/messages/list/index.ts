import { $ } from '../../../shell/dom/query';
import { onTap } from '../../../shell/dom/taps';
import { html, put } from '../../../shell/html';
import { enablePush } from '../../../shell/push';
import { api } from '../../../shell/request';
import { state } from '../../../shell/state';
import { carregarChamadasPendentes } from '../../calls';
import { fmtMsgTime, prToast } from '../../format';
import { atualizarBannerPushPapo, atualizarBotaoPush } from '../../notices/push-prompts';
import { face, PA_ICONE, shortCount } from '../icons';
import { renderPrMediaGuard } from '../media/pending';
import type { Conversation } from '../records';
import { dm } from '../state';
import { onConversations, pollDmBadge } from '../summary';
import { startContacts } from './contacts';
import view from './list.html';
import '../../chat/panes.css';
import './list.css';

put($('#view-mensagens') as HTMLElement, view);
const part = (id: string) => $(`#${id}`) as HTMLElement;
const list = part('dm-list');

startContacts();
onConversations(({ conversations }) => {
  dm.convs = conversations;
  if (list.checkVisibility()) prRenderLista();
});

onTap('#pr-media-guard [data-mid]', async () => {
  const { openPrMediaViewer } = await import('../media/viewer');
  return ({ dataset }) => openPrMediaViewer(Number(dataset.mid));
});

part('pr-filter-tabs').addEventListener('click', ({ target }) => {
  const chosen = (target as Element).closest<HTMLElement>('[data-filter]');
  if (!chosen) return;
  for (const tab of part('pr-filter-tabs').children) tab.ariaPressed = String(tab === chosen);
  dm.filter = chosen.dataset.filter ?? 'todas';
  prRenderLista();
});

part('pr-list-push-btn').addEventListener('click', async ({ currentTarget }) => {
  if ((currentTarget as HTMLElement).ariaPressed === 'true') return testNotice();
  await enablePush();
  atualizarBotaoPush();
});

part('pr-push-banner-btn').addEventListener('click', async () => {
  if (await enablePush()) prToast('Pronto! Mensagens e ligações vão chegar mesmo com o Voralê fechado.');
  atualizarBotaoPush();
});

part('pr-push-banner-close').addEventListener('click', () => {
  sessionStorage.setItem('vorale.pr.push.banner.off', '1');
  part('pr-push-banner').hidden = true;
});

async function testNotice() {
  const reply = await api<{ ok?: boolean; erro?: string }>('/api/push/test', {
    method: 'POST',
    body: JSON.stringify({ tipo: 'papo' }),
    key: crypto.randomUUID(), // who taps again wants another one
  }).catch(() => null);
  prToast(
    reply?.ok ? 'Aviso de teste enviado! Verifique as notificações do aparelho.' : reply?.erro || 'Não foi possível enviar o teste agora.',
  );
}

/** Opens the list of the person's conversations. */
export async function showMensagensView() {
  void atualizarBannerPushPapo();
  void carregarChamadasPendentes();
  await loadConversas();
}

/** Asks for the conversations and draws them. */
export async function loadConversas() {
  if (!state.user) {
    // Until the session has answered nobody counts as a guest.
    if (document.body.classList.contains('guest')) put(list, invitation);
    return;
  }
  const reply = await pollDmBadge(true);
  if (reply) renderPrMediaGuard(reply.siq);
  else if (!dm.convs) put(list, failure); // an empty list would say that there are none
}

list.addEventListener('click', ({ target }) => {
  const tapped = target as Element;
  if (tapped.closest('[data-again]')) void loadConversas();
  dm.fromList = state.view === 'mensagens' && !!tapped.closest('a');
});

const invitation = html`
  <div class="empty">
    <span aria-hidden="true">💬</span>
    <h2>Entre para conversar</h2>
    <p class="meta">O Devu Vave é o mensageiro da Voralê: texto, voz, foto e documento — mídia só abre uma vez.</p>
    <a class="btn" href="/entrar">Entrar com minha conta</a>
  </div>`;

const failure = html`
  <div class="empty"><p>Suas conversas não chegaram agora.</p><button class="btn quiet" data-again>Tentar de novo</button></div>`;

const empty = (sign: string, title: string, text: string) => html`
  <div class="empty"><span aria-hidden="true">${sign}</span><h3>${title}</h3><p class="meta">${text}</p></div>`;

let drawn = '';

/** Draws the conversations that are known, as far as the filter lets them through. */
export function prRenderLista() {
  const all = dm.convs ?? [];
  const onlyUnread = dm.filter === 'nao-lidas';
  const shown = onlyUnread ? all.filter(({ unread }) => unread > 0) : all;
  const unread = all.reduce((total, conversation) => total + conversation.unread, 0);
  part('pr-list-count').textContent = all.length ? `${all.length} ${all.length === 1 ? 'conversa' : 'conversas'}` : '';
  part('pr-unread-count').textContent = shortCount(unread);
  part('pr-unread-count').hidden = !unread;

  const content = shown.length
    ? html`${shown.map(prConvRow)}`
    : onlyUnread
      ? empty('✅', 'Nada pendente', 'Você leu tudo por aqui.')
      : empty('💬', 'Nenhuma conversa ainda', 'Toque em + para chamar alguém no Devu Vave.');
  if (content.text === drawn) return; // it comes every few seconds
  drawn = content.text;
  const focused = list.contains(document.activeElement) && document.activeElement?.getAttribute('href');
  put(list, content);
  if (focused) $(`a[href="${focused}"]`, list)?.focus();
}

const PREVIEWS: Partial<Record<string, string>> = { audio: '🎤 Nota de voz', image: '📷 Foto', file: '📄 Documento' };

function previewOf({ last_kind, last_body, last_opened_at }: Conversation) {
  const media = PREVIEWS[last_kind];
  if (media) return `${media} · ${last_opened_at ? 'aberta' : 'visualização única'}`;
  return [...(last_body || 'Conversa iniciada')].slice(0, 70).join('');
}

/** One conversation: who, what was said last, and how much of it is new. */
export function prConvRow(conversation: Conversation) {
  const { id, peer_name, peer_picture, last_kind, last_sender, last_opened_at, last_at, unread } = conversation;
  const mine = last_sender === state.user?.sub;
  const waits = !mine && last_kind !== 'text' && !last_opened_at;
  const here = state.view === 'conversa' && dm.convId === id;
  return html`
    <a class="row ${unread > 0 && 'new'}" href="/devu-vave/${id}" ${here && html`aria-current="page"`}>
      <span class="avatar">${face(peer_name, peer_picture)}</span>
      <span class="grow">
        <span class="name cut"><bdi>${peer_name || 'Sem nome'}</bdi></span>
        <span class="meta cut">${mine && html`<i>Você: </i>`}<bdi>${previewOf(conversation)}</bdi></span>
      </span>
      <span class="end">
        <span class="meta">${fmtMsgTime(last_at)}</span>
        <span class="marks">${waits && PA_ICONE.olho}${unread > 0 && html`<span class="count" aria-label="${unread} não lidas">${shortCount(unread)}</span>`}</span>
      </span>
    </a>`;
}
