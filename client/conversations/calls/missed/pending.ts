import { conversationPath } from '../../../../common/routes';
import { plural } from '../../../../common/text';
import { $ } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { element, html } from '../../../shell/html';
import { latest } from '../../../shell/net/latest';
import { get, post } from '../../../shell/request';
import { navigateTo, runIsolated } from '../../../shell/router';
import { state } from '../../../shell/state';
import { avatar } from '../../../shell/ui/avatar';
import { icon } from '../../../shell/ui/icon';
import { fmtMsgTime } from '../../format';
import { abrirPapoCom } from '../../open';
import { ligarVoz } from '../dial';
import type { Chamada } from '../records';
import { drawFold } from './fold';

const MAX_ROWS = 4;

/** Missed and refused calls that are not marked as seen, newest first. */
let _chamadasPendentesCache: Chamada[] = [];
/** Those that were dismissed or acted on: the alert skips them while the page lives. */
const _chamadasDispensadasSessao = new Set<string>();
const nextLoad = latest();

export async function carregarChamadasPendentes() {
  if (!state.user) return;
  const reply = await get<{ ok?: boolean; chamadas?: Chamada[] }>('/api/voz/pendentes', { signal: nextLoad() }).catch(() => null);
  if (reply?.ok) setPending(reply.chamadas ?? []);
}

/** For when nobody is signed in any more. */
export const esquecerChamadasPendentes = () => setPending([]);

/** Marks some calls as seen; without ids, all. */
export async function marcarChamadasVistas(ids?: string | string[]) {
  const chosen = ids === undefined ? undefined : [ids].flat().filter(Boolean);
  if (chosen && !chosen.length) return; // to the server, naming none means all
  for (const id of chosen ?? []) _chamadasDispensadasSessao.add(id);
  renderAlertaChamadaFlutuante();
  await post('/api/voz/pendentes/visto', { ids: chosen }).catch(() => {}); // unmarked, they come back with the next load
  setPending(chosen ? _chamadasPendentesCache.filter(({ id }) => !chosen.includes(id)) : []);
}

function setPending(calls: Chamada[]) {
  nextLoad(); // a list that was asked for earlier must not bring back what has just gone
  _chamadasPendentesCache = calls;
  renderChamadasPendentesLista();
  renderAlertaChamadaFlutuante();
}

function textoChamadaPendente({ estado, enviada, outro_username }: Chamada) {
  const name = `@${outro_username}`; // the name stands above
  const callLabel = enviada ? 'Ligar novamente' : 'Ligar de volta';
  return estado === 'recusada'
    ? { title: 'Chamada recusada', text: enviada ? html`${name} recusou sua ligação` : html`Você recusou a ligação de ${name}`, callLabel }
    : { title: 'Chamada não atendida', text: enviada ? html`${name} não atendeu sua ligação` : html`${name} tentou te ligar`, callLabel };
}

export const timeOf = ({ fim_em, criada_em }: Chamada) => fmtMsgTime(fim_em || criada_em);

export function callBack({ id, outro_sub, outro_nome, outro_picture }: Chamada) {
  void marcarChamadasVistas(id);
  if (outro_sub) void ligarVoz(outro_sub, outro_nome || 'Contato', outro_picture);
}

async function openConversation({ id, conv_id, outro_sub }: Chamada) {
  void marcarChamadasVistas(id);
  if (conv_id || !outro_sub) await navigateTo(conversationPath(conv_id));
  else await abrirPapoCom(outro_sub);
}

const tappedButton = ({ target }: Event) => (target as Element).closest('button');

/** Shows the newest of them over any view, except during a call. */
export function renderAlertaChamadaFlutuante() {
  const calls = _chamadasPendentesCache.filter(({ id }) => !_chamadasDispensadasSessao.has(id));
  const [call] = calls;
  const isShown = !!state.user && !!call && !$('#voz-overlay[open]');
  $('#pr-call-alert')?.toggleAttribute('hidden', !isShown);
  if (!isShown) return;
  const alert = $('#pr-call-alert') ?? document.body.appendChild(element(html`<div id="pr-call-alert" class="card" role="alert"></div>`));
  const { title, text, callLabel } = textoChamadaPendente(call);
  const more = calls.length - 1;
  redraw(
    alert,
    html`
      <div class="row">
        ${avatar(call.outro_nome, call.outro_picture)}
        <span class="grow">
          <span class="outcome">${title}<time class="meta">${timeOf(call)}</time></span>
          <span class="name cut"><bdi>${call.outro_nome || 'Alguém'}</bdi></span>
          <span class="meta">${text}${more > 0 && ` · +${plural(more, 'aviso', 'avisos')}`}</span>
        </span>
        <button class="icon-btn" name="dismiss" aria-label="Fechar aviso">${icon('x')}</button>
      </div>
      <div class="actions">
        <button class="btn" name="call">${icon('phone')}${callLabel}</button>
        <button class="btn quiet" name="write">${icon('message-circle')}Mensagem</button>
      </div>`,
  );
  const taps: Record<string, () => unknown> = {
    dismiss: () => marcarChamadasVistas(calls.map(({ id }) => id)),
    call: () => callBack(call),
    write: () => openConversation(call),
  };
  alert.onclick = (event) => runIsolated(() => taps[tappedButton(event)?.name ?? '']?.());
}

/** Lists them above the conversations, folded to one row. */
export function renderChamadasPendentesLista() {
  const box = $('#pr-missed-calls');
  if (!box) return;
  const calls = state.user ? _chamadasPendentesCache : [];
  if (!calls.length) return drawFold(box);
  drawFold(box, {
    summary: html`<h2>Chamadas não atendidas ou recusadas (${calls.length})</h2>`,
    action: calls.length === 1 && calls.map(returnButton),
    body: html`${calls.slice(0, MAX_ROWS).map(pendingRow)}<button class="btn quiet small" name="clear">Limpar</button>`,
  });
  box.onclick = (event) => {
    const button = tappedButton(event);
    const call = calls.find(({ id }) => id === button?.value);
    if (call) callBack(call);
    else if (button?.name === 'clear') void marcarChamadasVistas();
  };
}

function pendingRow(call: Chamada) {
  const { text } = textoChamadaPendente(call);
  return html`
    <div class="row">
      ${avatar(call.outro_nome, call.outro_picture)}
      <span class="grow">
        <span class="who"><span class="name cut"><bdi>${call.outro_nome || 'Contato'}</bdi></span><span class="outcome">${call.estado === 'recusada' ? 'Recusada' : 'Não atendida'}</span></span>
        <span class="meta">${text} · ${timeOf(call)}</span>
      </span>
      ${returnButton(call)}
    </div>`;
}

const returnButton = (call: Chamada) =>
  html`<button class="btn quiet small" value="${call.id}" title="${textoChamadaPendente(call).callLabel}">Retornar</button>`;
