import './connected.css';
import { leaveLayers } from '../dom/layers';
import { $ } from '../dom/query';
import { element, html, put } from '../html';
import { api, failureText } from '../request';
import { submitSignOut } from '../session';
import { showSheet } from '../sheet';
import { state } from '../state';
import { gerarAvatar } from '../ui/avatar';
import { icon } from '../ui/icon';
import { showSignInHint } from './guest';

/** An account that is signed in on this device. */
interface ContaConectada {
  sub: string;
  nome: string;
  username: string;
  picture: string | null;
  /** It is the one in use. */
  atual: boolean;
  bloqueado: boolean;
}

const MOST = 3;

let contasConectadasCache: ContaConectada[] = [];

/** Asks which accounts there are, and counts them in the menu. */
export async function carregarContasConectadas() {
  const reply = state.user ? await api<{ contas?: ContaConectada[] }>('/api/auth/contas').catch(() => null) : null;
  contasConectadasCache = reply?.contas ?? [];
  const { length } = contasConectadasCache;
  put($('#nav-contas-num') as HTMLElement, html`${length > 1 && length}`);
}

const sheet = element<HTMLDialogElement>(html`
  <dialog class="sheet" id="modal-contas" closedby="any" aria-labelledby="contas-title">
    <form class="sheet-head" method="dialog"><h2 id="contas-title">Contas conectadas</h2><button class="icon-btn" aria-label="Fechar">${icon('x')}</button></form>
    <p class="meta">Este aparelho pode guardar até 3 contas diferentes. Cada uma tem o seu e-mail e a sua senha — trocar de conta aqui não mistura nada.</p>
    <ul id="contas-lista"></ul>
    <p class="notice" id="contas-aviso" role="status"></p>
    <div class="ways"><button class="btn" data-conectar>Conectar outra conta</button><button class="btn quiet" data-sair>Sair de todas</button></div>
  </dialog>`);
document.body.append(sheet);

const contasLista = $('#contas-lista', sheet) as HTMLElement;

export function abrirModalContas() {
  avisoContas('');
  put(contasLista, html`<li class="loading">Carregando…</li>`);
  showSheet(sheet);
  return renderContasConectadas();
}

async function renderContasConectadas() {
  await carregarContasConectadas();
  put(
    contasLista,
    contasConectadasCache.length
      ? html`${contasConectadasCache.map(accountRow)}`
      : html`<li class="loading">Nenhuma conta conectada neste aparelho.</li>`,
  );
}

const accountRow = ({ sub, nome, username, picture, atual, bloqueado }: ContaConectada) => html`
  <li class="row">
    <span class="avatar"><img src="${picture || gerarAvatar(nome)}" alt="" width="44" height="44"></span>
    <span class="grow">
      <bdi class="name cut">${nome || 'Conta'}</bdi>
      <span class="meta cut">${username ? `@${username}` : 'sem @'}${bloqueado && ' · bloqueada'}</span>
    </span>
    ${atual ? html`<span class="tag">Conta atual</span>` : html`<button class="btn quiet small" data-trocar="${sub}">Entrar</button>`}
    <button class="link" data-desconectar="${sub}">Desconectar</button>
  </li>`;

function avisoContas(text: string, erro = false) {
  const notice = $('#contas-aviso', sheet) as HTMLElement;
  notice.classList.toggle('danger', erro);
  notice.textContent = text;
}

/** Asks the server for something about one of the accounts, and tells why it was refused. */
async function change(what: 'trocar' | 'desconectar', sub: string, failure: string) {
  avisoContas('');
  try {
    const reply = await api(`/api/auth/contas/${what}`, { method: 'POST', body: JSON.stringify({ sub }), key: crypto.randomUUID() });
    if (reply?.ok) return reply;
    avisoContas(reply?.error || failure, true);
  } catch (error) {
    avisoContas(failureText(error), true);
  }
}

/** Whatever is on screen belongs to the account before, so the page starts anew. */
async function startAnew(address = location.href) {
  await leaveLayers();
  if (address === location.href) location.reload();
  else location.assign(address);
}

async function trocarParaConta(sub: string) {
  if (await change('trocar', sub, 'Não foi possível trocar de conta.')) await startAnew();
}

async function desconectarConta(sub: string) {
  const name = contasConectadasCache.find((conta) => conta.sub === sub)?.nome || 'esta conta';
  if (!confirm(`Desconectar ${name} deste aparelho? Para voltar, será preciso entrar com a senha dela.`)) return;
  const reply = await change('desconectar', sub, 'Não foi possível desconectar.');
  if (reply?.trocou || reply?.saiu) await startAnew();
  else if (reply) await renderContasConectadas();
}

function conectarOutraConta() {
  if (contasConectadasCache.length < MOST) return startAnew('/entrar?adicionar=1');
  avisoContas('Você já tem 3 contas conectadas. Desconecte uma para conectar outra.', true);
}

sheet.addEventListener('click', ({ target }) => {
  const { trocar, desconectar, conectar, sair } = (target as Element).closest('button')?.dataset ?? {};
  if (trocar) return trocarParaConta(trocar);
  if (desconectar) return desconectarConta(desconectar);
  if (conectar !== undefined) return conectarOutraConta();
  if (sair !== undefined && confirm('Sair de todas as contas neste aparelho?')) return submitSignOut();
});

/** Signs out and leads straight to the sign-in screen, which names the account that was left. */
export function trocarDeConta() {
  if (!state.user) return showSignInHint();
  const { username, name } = state.user;
  sessionStorage.setItem('vorale_troca_de', username ? `@${username}` : name);
  return submitSignOut();
}
