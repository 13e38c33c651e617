import { $ } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { navigateTo, runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import { icon } from '../../shell/ui/icon';
import { fmtMsgTime } from '../format';
import { abrirPapoCom } from '../open';
import { ligarVoz } from './dial';
import './pending.css';
import type { Chamada } from './records';

/** Missed and refused calls that the person has yet to hear about, the newest first. */
let pending: Chamada[] = [];
/** Those that were closed or answered here: the alert shows them no more while the page lives. */
const dismissed = new Set<string>();

/** How many the box above the conversations shows. */
const SHOWN = 4;

export async function carregarChamadasPendentes() {
  if (!state.user) return;
  const reply = await api<{ ok?: boolean; chamadas?: Chamada[] }>('/api/voz/pendentes').catch(() => null);
  if (reply?.ok) show(reply.chamadas ?? []);
}

/** Nobody is signed in any more. */
export const esquecerChamadasPendentes = () => show([]);

/** Says that the person knows of some calls; without ids, of all. */
export async function marcarChamadasVistas(ids?: string | string[]) {
  const meant = ids === undefined ? undefined : [ids].flat().filter(Boolean);
  for (const id of meant ?? []) dismissed.add(id);
  if (meant && !meant.length) return; // naming none would mean all of them
  await api('/api/voz/pendentes/visto', { method: 'POST', body: JSON.stringify(meant ? { ids: meant } : {}) }).catch(() => {});
  show(meant ? pending.filter(({ id }) => !meant.includes(id)) : []);
}

function show(calls: Chamada[]) {
  pending = calls;
  renderChamadasPendentesLista();
  renderAlertaChamadaFlutuante();
}

/** What people read about a call that came to nothing. */
function textoChamadaPendente({ estado, enviada, outro_nome }: Chamada) {
  const name = html`<bdi>${outro_nome || 'Contato'}</bdi>`;
  const refused = estado === 'recusada';
  return {
    title: refused ? 'Chamada recusada' : 'Chamada não atendida',
    line: refused
      ? enviada
        ? html`${name} recusou sua ligação`
        : html`Você recusou a ligação de ${name}`
      : enviada
        ? html`${name} não atendeu sua ligação`
        : html`${name} tentou te ligar`,
    callBack: enviada ? 'Ligar novamente' : 'Ligar de volta',
  };
}

const timeOf = ({ fim_em, criada_em }: Chamada) => fmtMsgTime(fim_em || criada_em);

export const face = (name: string, picture: string | null) =>
  html`<img src="${picture || gerarAvatar(name)}" alt="" width="44" height="44">`;

/** Calls back whoever was on the other side, and need not be reminded of it. */
export function callBack({ id, outro_sub, outro_nome, outro_picture }: Chamada) {
  void marcarChamadasVistas(id);
  if (outro_sub) void ligarVoz(outro_sub, outro_nome || 'Contato', outro_picture);
}

async function write(call: Chamada) {
  void marcarChamadasVistas(call.id);
  if (call.conv_id || !call.outro_sub) await navigateTo(call.conv_id ? `/devu-vave/${call.conv_id}` : '/devu-vave');
  else await abrirPapoCom(call.outro_sub);
}

function makeAlert() {
  const alert = element(html`<aside id="pr-call-alert" class="card" role="alert"></aside>`);
  document.body.append(alert);
  return alert;
}

/** Tells of the latest of them, wherever the person is; not during a call. */
export function renderAlertaChamadaFlutuante() {
  const calls = pending.filter(({ id }) => !dismissed.has(id));
  const [call] = calls;
  const isShown = !!state.user && !!call && !$('#voz-overlay[open]');
  $('#pr-call-alert')?.toggleAttribute('hidden', !isShown);
  if (!isShown) return;
  const alert = $('#pr-call-alert') ?? makeAlert();
  const { title, line, callBack: label } = textoChamadaPendente(call);
  const more = calls.length - 1;
  put(
    alert,
    html`
      <div class="row">
        <span class="avatar">${face(call.outro_nome, call.outro_picture)}</span>
        <span class="grow">
          <span class="what">${title}<time class="meta">${timeOf(call)}</time></span>
          <span class="name cut"><bdi>${call.outro_nome || 'Alguém'}</bdi></span>
          <span class="meta">${line}${more > 0 && ` · +${more} ${more === 1 ? 'aviso' : 'avisos'}`}</span>
        </span>
        <button class="icon-btn" aria-label="Fechar aviso">${icon('x')}</button>
      </div>
      <div class="acts">
        <button class="btn">${icon('phone')}${label}</button>
        <button class="btn quiet">${icon('message-circle')}Mensagem</button>
      </div>`,
  );
  const [close, again, message] = alert.querySelectorAll('button');
  close?.addEventListener('click', () => marcarChamadasVistas(calls.map(({ id }) => id)));
  again?.addEventListener('click', () => callBack(call));
  message?.addEventListener('click', () => runIsolated(() => write(call)));
}

/** The same above the list of conversations. */
export function renderChamadasPendentesLista() {
  const box = $('#pr-missed-calls');
  if (!box) return;
  const calls = state.user ? pending : [];
  box.hidden = !calls.length;
  put(
    box,
    html`${
      calls.length > 0 &&
      html`
        <div class="card-head">
          <h2>${icon('phone', 'small')} Chamadas não atendidas ou recusadas (${calls.length})</h2>
          <button class="btn quiet small">Limpar</button>
        </div>
        ${calls.slice(0, SHOWN).map(pendingRow)}`
    }`,
  );
  const [clear, ...again] = box.querySelectorAll('button');
  clear?.addEventListener('click', () => marcarChamadasVistas());
  for (const [i, button] of again.entries()) button.addEventListener('click', () => callBack(calls[i] as Chamada));
}

function pendingRow(call: Chamada) {
  const { line, callBack: label } = textoChamadaPendente(call);
  return html`
    <div class="row">
      <span class="avatar">${face(call.outro_nome, call.outro_picture)}</span>
      <span class="grow">
        <span class="who"><span class="name cut"><bdi>${call.outro_nome || 'Contato'}</bdi></span><span class="outcome">${call.estado === 'recusada' ? 'Recusada' : 'Não atendida'}</span></span>
        <span class="meta">${line} · ${timeOf(call)}</span>
      </span>
      <button class="btn quiet small" title="${label}">Retornar</button>
    </div>`;
}
