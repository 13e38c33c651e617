import type { ContaConectada, User } from '../records';
import './connected.css';
import { confirmAccountChange, confirmDisconnecting } from '../boot/reload';
import { acceptLoss } from '../boot/reload-guard';
import { eraseAccountData } from '../device/draft';
import { deviceStorage } from '../device/storage';
import { leaveLayers } from '../dom/layers';
import { must } from '../dom/query';
import { element, html, put } from '../html';
import { get, post, refusalText } from '../request';
import { loadSession } from '../session';
import { showSheet } from '../sheet';
import { state } from '../state';
import { avatar } from '../ui/avatar';
import { icon } from '../ui/icon';
import { showList } from '../ui/list';
import { eraseOfflineCopies } from './offline-copies';
import { submitSignOut } from './sign-out';
import { syncAccount } from './tab-sync';

const MAX_ACCOUNTS = 3;
const TIMEOUT_MS = 8000;

/** Who is being disconnected. Another account that takes over loads the page anew, maybe before there is an answer. */
const LEAVING_KEY = 'vorale.saindo';

let contasConectadasCache: ContaConectada[] = [];

/** Loads the accounts of this device, and counts them in the menu. */
export async function carregarContasConectadas() {
  contasConectadasCache = state.user ? (await get<{ contas: ContaConectada[] }>('/api/auth/contas')).contas : [];
  const { length } = contasConectadasCache;
  put(must('#nav-contas-num'), html`${length > 1 && length}`);
  const leaving = deviceStorage.get(LEAVING_KEY);
  if (leaving && state.user && !contasConectadasCache.some(({ sub }) => sub === leaving)) await eraseAccountData(leaving);
  deviceStorage.remove(LEAVING_KEY);
  return contasConectadasCache;
}

const sheet = element<HTMLDialogElement>(html`
  <dialog class="sheet" id="modal-contas" closedby="any" aria-labelledby="contas-title">
    <form class="sheet-head" method="dialog"><h2 id="contas-title">Contas conectadas</h2><button class="icon-btn" aria-label="Fechar">${icon('x')}</button></form>
    <p class="meta">Este aparelho pode guardar até 3 contas diferentes. Cada uma tem o seu e-mail e a sua senha — trocar de conta aqui não mistura nada. Só tocam os avisos da conta em uso.</p>
    <div id="contas-lista"></div>
    <p class="notice" id="contas-aviso" role="status"></p>
    <div class="buttons"><button class="btn" data-conectar>Conectar outra conta</button><button class="btn quiet" data-sair>Sair de todas</button></div>
  </dialog>`);
document.body.append(sheet);

export function abrirModalContas() {
  avisoContas('');
  showSheet(sheet);
  return renderContasConectadas();
}

const renderContasConectadas = () =>
  showList(must('#contas-lista', sheet), {
    load: carregarContasConectadas,
    row: accountRow,
    empty: 'Nenhuma conta conectada neste aparelho.',
  });

const accountRow = ({ sub, nome, username, picture, atual, bloqueado }: ContaConectada) => html`
  <div class="row">
    ${avatar(nome, picture)}
    <span class="grow">
      <bdi class="name cut">${nome || 'Conta'}</bdi>
      <span class="meta cut">${username ? `@${username}` : 'sem @'}${bloqueado && ' · bloqueada'}</span>
    </span>
    ${atual ? html`<span class="tag">Conta atual</span>` : html`<button class="btn quiet small" data-trocar="${sub}">Entrar</button>`}
    <button class="link" data-desconectar="${sub}">Desconectar</button>
  </div>`;

function avisoContas(text: string, erro = false) {
  const notice = must('#contas-aviso', sheet);
  notice.classList.toggle('danger', erro);
  notice.textContent = text;
}

/** Switches to or disconnects an account. Resolves with nothing after a failure, which the notice shows. */
async function changeAccount(action: 'trocar' | 'desconectar', sub: string, failure: string) {
  avisoContas('');
  try {
    return await post<AccountChange>(`/api/auth/contas/${action}`, { sub }, { timeoutMs: TIMEOUT_MS });
  } catch (error) {
    const change = await findChange(action, sub).catch(() => undefined);
    if (!change) avisoContas(refusalText(error, failure), true);
    return change;
  }
}

interface AccountChange {
  /** Another account of this device has taken over. */
  trocou?: boolean;
  /** Nobody is signed in any more. */
  saiu?: boolean;
}

/** What the server has changed although its answer was lost; nothing where it has not. */
async function findChange(action: 'trocar' | 'desconectar', sub: string): Promise<AccountChange | undefined> {
  const { user } = await get<{ user: User | null }>('/api/session', { timeoutMs: TIMEOUT_MS });
  if (action === 'trocar') return user?.sub === sub ? {} : undefined;
  if (user?.sub !== state.user?.sub) return { trocou: !!user, saiu: !user };
  const { contas } = await get<{ contas: ContaConectada[] }>('/api/auth/contas', { timeoutMs: TIMEOUT_MS });
  return contas.some((conta) => conta.sub === sub) ? undefined : {};
}

/** Whatever is on screen belongs to the former account, so a new page is loaded. */
async function loadPage(url = location.href) {
  await leaveLayers();
  if (url === location.href) location.reload();
  else location.assign(url);
}

async function trocarParaConta(sub: string) {
  if (!(await confirmAccountChange())) return;
  if (!(await changeAccount('trocar', sub, 'Não foi possível trocar de conta.'))) return;
  syncAccount(sub); // else the other tabs would act in its name until this page has loaded
  acceptLoss();
  await loadPage();
}

async function desconectarConta(sub: string) {
  const { nome, atual } = contasConectadasCache.find((conta) => conta.sub === sub) ?? {};
  const name = nome || 'esta conta';
  if (!confirm(`Desconectar ${name} deste aparelho? Para voltar, será preciso entrar com a senha dela.`)) return;
  if (!(await confirmDisconnecting(sub, atual))) return;
  deviceStorage.set(LEAVING_KEY, sub);
  const reply = await changeAccount('desconectar', sub, 'Não foi possível desconectar.');
  if (!reply) return;
  await eraseAccountData(reply.saiu ? undefined : sub);
  if (reply.trocou) await loadSession(); // tells the other tabs who follows
  if (atual) await eraseOfflineCopies();
  if (atual) acceptLoss();
  await (reply.trocou || reply.saiu ? loadPage() : renderContasConectadas());
}

function conectarOutraConta() {
  if (contasConectadasCache.length < MAX_ACCOUNTS) return loadPage('/entrar?adicionar=1');
  avisoContas('Você já tem 3 contas conectadas. Desconecte uma para conectar outra.', true);
}

sheet.addEventListener('click', ({ target }) => {
  const { trocar, desconectar, conectar, sair } = (target as Element).closest('button')?.dataset ?? {};
  if (trocar) return trocarParaConta(trocar);
  if (desconectar) return desconectarConta(desconectar);
  if (conectar !== undefined) return conectarOutraConta();
  if (sair !== undefined && confirm('Sair de todas as contas neste aparelho?')) return submitSignOut();
});
