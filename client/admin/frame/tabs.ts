import { must } from '../../shell/dom/query';
import { statusOf } from '../../shell/request';
import { retryBlock } from '../../shell/ui/retry';
import { tabs } from '../../shell/ui/tabs';
import { ACESSO, pode } from './access';
import { errorText } from './request';
import { toast } from './sheets';

/** What each tab asks for. The tabs themselves are in the page. */
const TABS_PERMISSAO: Record<string, string> = {
  audiencia: 'painel',
  radar: 'painel',
  metricas: 'painel',
  users: 'usuarios',
  equipe: 'equipe',
  reports: 'denuncias',
  papo: 'equipe',
  market: 'financeiro',
  ads: 'financeiro',
  marcas: 'financeiro',
  momentos: 'financeiro',
  payments: 'financeiro',
  moderation: 'moderacao',
  precos: 'financeiro',
  planos: 'financeiro',
  trazi: 'financeiro',
  operacao: 'painel',
  acesso: 'financeiro',
};

/** Reads something anew. It throws when it can't; one that says so itself, in its own place, gives false. */
type Loader = () => unknown;

const loaders = new Map<string, Loader[]>();
/** What every reload brings anew, whichever tab is open, before the tab's own. */
const always: Loader[] = [];

/** A panel says how it is loaded. The loaders of one tab run one after the other, in the order in which they were given. */
export const onLoad = (tab: string, ...load: Loader[]) => loaders.set(tab, [...(loaders.get(tab) ?? []), ...load]);
export const onEveryLoad = (load: Loader) => always.push(load);

const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('#abas [data-tab]')];

export const abaAtiva = () => buttons().find((tab) => tab.ariaSelected === 'true')?.dataset.tab;

/** On a phone the tabs are a row that scrolls: the next ones stay in sight. */
const showTab = () =>
  buttons()
    .find(({ ariaSelected }) => ariaSelected === 'true')
    ?.scrollIntoView({ block: 'nearest', inline: 'center' });

const select = tabs(must('#abas'), () => {
  showTab();
  atualizarTudo().catch(() => {}); // the panel says so itself
});

/** Shows a tab's panel alone, and loads nothing. */
export function ativarAbaPainel(key: string) {
  select(key);
  showTab();
}

/** Shows what this member of staff may open. */
export function aplicarAcesso() {
  const { nome, cargo, nivel } = ACESSO;
  const who = must('#adm-quem');
  who.textContent = `${nome || 'equipe'} · ${cargo || '—'} · nível ${nivel}`;
  who.hidden = false;
  for (const tab of buttons()) {
    const permission = TABS_PERMISSAO[tab.dataset.tab ?? ''];
    tab.hidden = !!permission && !pode(permission);
  }
  const shown = buttons().filter(({ hidden }) => !hidden);
  const active = shown.find(({ ariaSelected }) => ariaSelected === 'true') ?? shown[0];
  ativarAbaPainel(active?.dataset.tab ?? '');
}

/** Brings up to date what stands beside every panel, and leaves the panel itself alone. */
export async function refreshSummary() {
  for (const load of always) await load();
}

/**
 * Brings what is on the screen up to date, and tells whether all of it is. What could not be read says so above the panel's
 * former content, whoever asked.
 */
export async function atualizarTudo() {
  const tab = abaAtiva() ?? 'audiencia';
  const panel = must(`#panel-${tab}`);
  panel.ariaBusy = 'true';
  try {
    await refreshSummary();
    let isWhole = true;
    for (const load of loaders.get(tab) ?? []) isWhole = (await load()) !== false && isWhole;
    panel.dataset.read = '';
    panel.querySelector(':scope > .retry')?.remove();
    return isWhole;
  } catch (error) {
    // Somebody whose role has changed gets the tabs of the new one.
    const retry = () => (statusOf(error) === 403 ? location.reload() : atualizarTudo().catch(() => {}));
    if (!panel.querySelector(':scope > .retry')) panel.prepend(retryBlock(errorText(error), retry));
    throw error;
  } finally {
    panel.ariaBusy = null;
  }
}

/** Says what was done, and shows it. A reload that fails takes nothing back: the panel keeps what it showed. */
export async function showDone(text: string) {
  toast(text);
  await atualizarTudo().catch(() => {});
}

/** Sets a tab's counter: "(3)", or nothing for none. */
export const setCounter = (tab: string, count = 0) => (must(`#badge-${tab}`).textContent = count > 0 ? `(${count})` : '');
