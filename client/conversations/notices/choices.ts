import { NOTICES } from '../../../common/notices';
import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import { deviceRow, marcarAvisosAparelho } from './device';
import type { AvisosReply, GrupoAviso, Silencio } from './records';
import './choices.css';

/** What the person wants to be told. */
export const AVISOS = {
  grupos: [] as GrupoAviso[],
  desligados: new Set<string>(),
  carregado: false,
  silencio_inicio: null as number | null,
  silencio_fim: null as number | null,
};

const ICONE_AVISO: Partial<Record<string, string>> = {
  papo: 'message-circle',
  chamadas: 'phone',
  comentarios: 'reply',
  curtidas: 'heart',
  seguidores: 'user',
  mencoes: 'megaphone',
  compartilhamentos: 'share-2',
  grupos: 'users',
  eventos: 'calendar-days',
  feira: 'shopping-bag',
  pedidos: 'package',
  vezoruvaveru: 'sparkles',
};

/** Those that the bell's panel offers; the settings have all. */
const NO_SINO = new Set(['comentarios', 'curtidas', 'seguidores', 'papo', 'chamadas']);

const listeners: (() => unknown)[] = [];

/** Called when the server has taken a choice, or told all of them. */
export const onAvisos = (listener: () => unknown) => listeners.push(listener);
function tell() {
  for (const listener of listeners) listener();
}

/** What the server holds for sure. */
let kept = new Set<string>();
/** One write after the other: each carries all choices, so the last one tapped has to arrive last. */
let writing: Promise<unknown> = Promise.resolve();

/** Asks for the person's choices, once for each visit; `again` asks anew. */
export async function carregarAvisos(again = false) {
  if (!state.user || (AVISOS.carregado && !again)) return;
  await writing;
  const reply = await api<Partial<AvisosReply>>('/api/avisos').catch(() => null);
  if (!reply?.ok) return;
  const { grupos = [], desligados = [], silencio_inicio = null, silencio_fim = null } = reply;
  kept = new Set(desligados);
  Object.assign(AVISOS, { grupos, desligados: new Set(desligados), carregado: true, silencio_inicio, silencio_fim });
  renderAvisos();
  tell();
}

/** Sends all choices, and the quiet hours where they change. Gives null when they were refused. */
export function guardarAvisos(quiet?: Silencio): Promise<Partial<Silencio> | null> {
  const write = writing.then(async () => {
    const desligados = [...AVISOS.desligados];
    const body = JSON.stringify({ desligados, ...quiet });
    const reply = await api('/api/avisos', { method: 'POST', body, key: crypto.randomUUID() }).catch(() => null);
    if (!reply?.ok) return null;
    kept = new Set(desligados);
    return reply;
  });
  writing = write;
  return write;
}

/** Whether the person wants to see notices of a kind; those that belong to no group are always there. */
export function avisoVisivel(kind: string) {
  const group = Object.hasOwn(NOTICES, kind) && NOTICES[kind as keyof typeof NOTICES].group;
  return !group || !AVISOS.desligados.has(group);
}

/** Draws the switches where they have a place: in the bell's panel and in the settings. */
export function renderAvisos() {
  const [bell, settings] = [$('#notif-avisos'), $('#cfg-avisos-lista')];
  if (bell) {
    const quick = AVISOS.grupos.filter(({ id }) => NO_SINO.has(id));
    put(
      bell,
      html`
        <h3>O que avisar</h3>
        ${deviceRow}
        ${quick.map(linhaAviso)}
        <a class="row link" href="/configuracoes#cfg-notificacoes">Escolher todos os tipos</a>`,
    );
    void marcarAvisosAparelho();
  }
  if (settings) put(settings, html`${AVISOS.grupos.map(linhaAviso)}`);
}

const linhaAviso = ({ id, rotulo, descricao }: GrupoAviso) => html`
  <label class="row">
    ${icon(ICONE_AVISO[id] ?? 'bell')}
    <span class="grow"><span class="name">${rotulo}</span><span class="meta">${descricao}</span></span>
    <input type="checkbox" role="switch" class="switch" aria-label="${rotulo}" data-aviso="${id}" ${!AVISOS.desligados.has(id) && html`checked`}>
  </label>`;

document.addEventListener('change', ({ target }) => {
  const { aviso } = (target as HTMLElement).dataset;
  if (aviso) void alternarAviso(aviso);
});

/** Turns a group of notices on or off, everywhere at once; a refusal turns it back. */
export async function alternarAviso(id: string) {
  if (!id) return;
  turn(id, !AVISOS.desligados.has(id));
  if (await guardarAvisos()) tell();
  else turn(id, kept.has(id)); // this one alone: others may have been tapped meanwhile
}

function turn(id: string, off: boolean) {
  if (off) AVISOS.desligados.add(id);
  else AVISOS.desligados.delete(id);
  for (const button of document.querySelectorAll<HTMLInputElement>(`[data-aviso="${CSS.escape(id)}"]`)) button.checked = !off;
}
