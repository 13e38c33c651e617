import { EVENT_KIND_LABEL } from '../../../../common/events';
import { inQuotes, joined } from '../../../../common/text';
import { MINUTE_MS } from '../../../../common/time';
import { must } from '../../../shell/dom/query';
import { element, fillView, html, put } from '../../../shell/html';
import { serverNow } from '../../../shell/net/clock';
import { poll } from '../../../shell/net/poll';
import { get, isAbort } from '../../../shell/request';
import { type Route, reopenView } from '../../../shell/router';
import { avisoRapido } from '../../../shell/toast';
import { failureBlock, missingBlock } from '../../../shell/ui/retry';
import { organizerLine } from '../../organizer-line';
import { keepForOffline } from '../keep-offline';
import type { TicketPage, TicketToken } from '../records';
import { TICKET_STATUS_UI, tkCopiar, tkDesenharQr, tkPost, tkQuando } from '../ticket';
import { ticketColours } from './colours';
import '../ticket.css';
import './holder.css';

const DEFAULT_COLOUR = '#00A884';
/** A code that does not arrive in this time is replaced by the plain one. */
const TOKEN_TIMEOUT_MS = 3000;

const view = fillView(
  'ticket',
  html`
    <div class="paper">
      <h1 class="warm">Seu ingresso</h1>
      <p class="hint">Apresente o QR Code na entrada. O ingresso é pessoal e não pode ser reutilizado.</p>
      <div id="ticket-conteudo"></div>
    </div>`,
);
const content = must('#ticket-conteudo', view);

/** Opens a ticket. Its code is all that it takes; nobody needs an account. */
export async function showTicketView({ params, signal }: Route) {
  const address = `/api/tickets/${encodeURIComponent(params.code ?? '')}`;
  put(content, html`<p class="loading">Carregando ingresso…</p>`);
  try {
    const page = await get<Partial<TicketPage>>(address, { signal });
    if (!page?.ticket || !page.evento)
      content.replaceChildren(missingBlock('Ingresso não encontrado.', { href: '/eventos', label: 'Ver eventos' }));
    else drawTicket(page as TicketPage, address, signal);
  } catch (error) {
    if (isAbort(error)) return;
    content.replaceChildren(
      failureBlock(error, reopenView, { href: '/eventos', label: 'Ver eventos' }, 'Não foi possível abrir este ingresso.'),
    );
  }
  void keepForOffline([address], [], signal);
}

function drawTicket(page: TicketPage, address: string, signal: AbortSignal) {
  const { ticket, evento, visual } = page;
  const isValid = ticket.status === 'issued' && !evento.cancelled;
  document.title = `Ingresso · ${evento.title} — Voralê`;
  must('h1', view).textContent = isElsewhere(ticket) ? 'Ingresso de outra conta' : 'Seu ingresso';
  must('h1 + .hint', view).hidden = isElsewhere(ticket);
  put(content, ticketCard(page, isValid));
  const card = must('.tk-card', content);
  const colours = ticketColours(/^#[\da-f]{6}$/i.test(visual?.color ?? '') ? visual.color : DEFAULT_COLOUR);
  for (const [name, value] of Object.entries(colours)) card.style.setProperty(name, value);

  must('[data-do=copy]', card).addEventListener('click', () => tkCopiar(location.href));
  card.querySelector('[data-do=claim]')?.addEventListener('click', ({ target }) => claim(target as HTMLButtonElement, address));
  if (!isValid) return;
  const box = must('.tk-qr', card);
  if (!visual?.rotating) return tkDesenharQr(box, ticket.code);
  tkDesenharQr(must('.on-paper', card), ticket.code); // a printed code cannot renew itself
  // It also runs when the phone is taken out again: the code on its screen may be old by then.
  poll(async () => tkDesenharQr(box, await rotatingCode(ticket.code, address, signal)), { everyMs: MINUTE_MS, signal });
}

/** What the door reads now: a signed code, or the plain one where there is none to be had. */
async function rotatingCode(code: string, address: string, signal: AbortSignal) {
  const token = await get<TicketToken>(`${address}/token`, { signal, timeoutMs: TOKEN_TIMEOUT_MS }).catch(() => null);
  return token?.rotating && token.sig ? `VT1:${code}:${token.w}:${token.sig}` : code;
}

async function claim(button: HTMLButtonElement, address: string) {
  Object.assign(button, { disabled: true, textContent: 'Guardando…' });
  const { status, data } = await tkPost(`${address}/claim`);
  if (status === 200) {
    avisoRapido('Ingresso guardado na sua conta.');
    content.querySelector('[data-unclaimed]')?.remove();
    return button.replaceWith(element(claimedMark));
  }
  Object.assign(button, { disabled: false, textContent: 'Guardar na minha conta' });
  avisoRapido(data.error || 'Não foi possível guardar.', 3000);
}

const claimedMark = html`<p class="tk-mine">✅ Na sua conta</p>`;

/** Its link can be sold as often as somebody likes. */
const isElsewhere = ({ claimed, mine }: TicketPage['ticket']) => claimed && !mine;

function ticketCard({ ticket, evento, visual, organizador, logado }: TicketPage, isValid: boolean) {
  const { rotulo, classe } = Object.hasOwn(TICKET_STATUS_UI, ticket.status) ? TICKET_STATUS_UI[ticket.status] : TICKET_STATUS_UI.issued;
  const place = joined(evento.place, evento.city);
  return html`
    <article class="tk-card">
      <header class="tk-band">
        <b>${Object.hasOwn(EVENT_KIND_LABEL, evento.kind) ? EVENT_KIND_LABEL[evento.kind] : 'evento'}</b>
        <span class="tk-status ${classe}">${isValid && isElsewhere(ticket) ? 'Em outra conta' : rotulo}</span>
      </header>
      ${evento.cancelled && html`<p class="notice danger">🚫 Este evento foi cancelado. O ingresso não vale mais.</p>`}
      ${isValid && organizador?.away && html`<p class="notice warning">⚠️ Quem organiza não está na Voralê agora. Confirme o evento antes de ir.</p>`}
      ${
        isValid &&
        isElsewhere(ticket) &&
        html`<p class="notice warning">⚠️ Este ingresso está guardado em uma conta. É a sua? Entre nela. Comprou de alguém? Peça a quem organiza um ingresso no seu @.</p>`
      }
      <div class="tk-event">
        <h2><bdi>${evento.title}</bdi></h2>
        ${evento.starts_at > 0 && html`<p>🗓 ${tkQuando(evento.starts_at)}</p>`}
        ${place && html`<p>📍 <bdi>${place}</bdi></p>`}
        <div class="meta">${organizerLine(organizador)}</div>
      </div>
      <div class="tk-show">
        ${
          isValid
            ? html`<div class="tk-qr">gerando QR…</div>${visual?.rotating && html`<div class="tk-qr on-paper"></div>`}<p class="hint">${visual?.rotating ? 'O QR se renova sozinho; o código abaixo vale sempre.' : 'Mostre este QR na entrada.'}</p>`
            : html`<p class="tk-void">${ticket.status === 'used' ? 'Ingresso já utilizado' : 'Ingresso não válido'}</p>`
        }
        <p class="tk-code">${ticket.code.match(/.{1,4}/g)?.map((part) => html`<span>${part}</span>`)}</p>
        ${isValid && hints(evento)}
      </div>
      <dl>${rows(ticket, evento).map(([label, value]) => value && html`<div><dt>${label}</dt><dd><bdi>${value}</bdi></dd></div>`)}</dl>
      ${(visual?.text || evento.description) && html`<p class="meta">Recado de <bdi>${organizador?.name || 'quem organiza'}</bdi>:</p>`}
      ${visual?.text && html`<p class="tk-text"><bdi>${inQuotes(visual.text)}</bdi></p>`}
      ${evento.description && html`<p class="tk-text"><bdi>${inQuotes(evento.description)}</bdi></p>`}
      ${isValid && !ticket.claimed && html`<p class="hint" data-unclaimed>Comprou de alguém? Guarde na sua conta: até lá, entra quem chegar primeiro com este link.</p>`}
      <div class="tk-actions">
        ${evento.starts_at > 0 && html`<a class="btn quiet small" href="/api/tickets/${ticket.code}/calendar.ics" download>📆 Calendário</a>`}
        <button type="button" class="btn quiet small" data-do="copy">🔗 Copiar link</button>
        ${logado && !ticket.claimed && html`<button type="button" class="btn small" data-do="claim">Guardar na minha conta</button>`}
        ${ticket.claimed && ticket.mine && claimedMark}
      </div>
      <footer class="meta">
        ${visual?.sponsor && html`<p>Patrocínio: <b><bdi>${visual.sponsor}</bdi></b></p>`}
        <p><a class="link" href="/eventos">ver todos os eventos</a></p>
      </footer>
    </article>`;
}

function hints({ valid_from, valid_until }: TicketPage['evento']) {
  const now = serverNow();
  return html`
    ${valid_from > now && html`<p class="notice warning">⏳ A entrada abre em ${tkQuando(valid_from)}.</p>`}
    ${valid_until > 0 && valid_until < now && html`<p class="notice warning">⏳ O horário de entrada deste evento já passou.</p>`}
    <p class="hint">📴 Deixe esta página aberta: o QR e o código continuam disponíveis sem internet.</p>`;
}

/** What is known about the ticket, by label; an empty value is left out. */
function rows(ticket: TicketPage['ticket'], { valid_from, valid_until }: TicketPage['evento']): [string, string][] {
  const seats = Number(ticket.seats) || 1;
  const from = tkQuando(valid_from);
  const until = tkQuando(valid_until);
  return [
    ['No nome de', ticket.buyer_name],
    ['Lote', ticket.tier],
    ['Valor', ticket.price],
    ['Lugares', seats > 1 ? `${Math.max(0, ticket.used_count || 0)} de ${seats} já entraram` : ''],
    ['Entrada', from && until ? `${from} até ${until}` : from ? `a partir de ${from}` : until && `até ${until}`],
    ['Emitido em', tkQuando(ticket.issued_at, true)],
    ['Entrou em', tkQuando(ticket.used_at, true)],
  ];
}
