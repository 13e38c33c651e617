import { addRequestsBox } from '../../feed';
import { citiesLoaded, onCity } from '../../shell/city';
import { accountKey } from '../../shell/device/draft';
import { deviceStorage } from '../../shell/device/storage';
import { must } from '../../shell/dom/query';
import { get, showError } from '../../shell/request';
import { type Route, runIsolated } from '../../shell/router';
import { onSession, sessionKnown } from '../../shell/session';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { tabs } from '../../shell/ui/tabs';
import type { Profissional } from '../records';
import { carregarMuralServicos, initBoard } from '../requests/board';
import { carregarMeusPedidos, initOwnRequests } from '../requests/own';
import { initProposalForm } from '../requests/proposal-form';
import { initRequestForm } from '../requests/request-form';
import { initAdForm } from './ad-form';
import { conversarComProfissional, openProDetails } from './details';
import { chooseCategory, chooseDirectoryCity, initFilters, preencherCidadesPro, renderProCategorias } from './filters';
import { loadProfissionaisView, toggleMap } from './list';
import { followCity, prosState } from './state';
import { view } from './view';

type Tab = 'encontrar' | 'pedidos' | 'mural';

const tabBar = must('#pros-abas', view);
const selectTab = tabs<Tab>(tabBar);
const tab = (name: Tab) => must(`[data-tab="${name}"]`, tabBar);

selectTab('encontrar');
initProfissionais();

function initProfissionais() {
  initFilters();
  initAdForm(() => {
    void loadProfissionaisView();
    void loadRequests();
  });
  initRequestForm((category) => {
    chooseCategory(category);
    void loadRequests();
    void loadProfissionaisView();
  });
  initOwnRequests(loadRequests);
  initBoard();
  initProposalForm(loadRequests);
  must('#pros-ver-mapa', view).addEventListener('click', toggleMap);
  must('#pros-grid', view).addEventListener('click', (event) => {
    const button = (event.target as Element).closest<HTMLButtonElement>('[data-do]');
    const card = button?.closest<HTMLElement>('[data-pro]');
    const pro = prosState.prosLista.find(({ id }) => id === Number(card?.dataset.pro));
    const opensTab = event.ctrlKey || event.metaKey || event.shiftKey;
    if (!button || !pro || opensTab) return;
    event.preventDefault(); // the list stays where it is, behind the details
    if (button.dataset.do === 'talk') void withBusyButton(button, () => conversarComProfissional(pro));
    else openProDetails(pro);
  });
  onSession(loadRequests);
  onCity(() => {
    if (state.view !== 'profissionais' || !followCity()) return; // the list of cities is reported like a choice
    void preencherCidadesPro();
    void loadProfissionaisView();
  });
}

/** Loads the viewer's own requests and the board, and shows the tabs of those that there are. */
async function loadRequests() {
  const tabsKey = accountKey('pros-tabs');
  if (deviceStorage.get(tabsKey)) tabBar.hidden = false; // as last time: coming late, it would push the page down
  const [own, isPro] = await Promise.all([carregarMeusPedidos(), carregarMuralServicos()]);
  tab('pedidos').hidden = !own;
  tab('mural').hidden = !isPro;
  tabBar.hidden = !own && !isPro;
  if (tabBar.hidden) deviceStorage.remove(tabsKey);
  else deviceStorage.set(tabsKey, '1');
  const selected = must('[aria-selected="true"]', tabBar);
  if (selected.hidden) selectTab('encontrar');
}

export async function showProfissionaisView({ query, signal, returning }: Route) {
  renderProCategorias();
  await Promise.all([sessionKnown, citiesLoaded()]);
  const isOtherCity = followCity();
  const isListed = returning && !isOtherCity && prosState.prosLista.length > 0; // who comes back finds the cards at their place
  const city = query.get('city');
  if (city && !isListed) chooseDirectoryCity(city);
  runIsolated(() => addRequestsBox(must('#pros-pedidos-lugar', view), 'pros-pedidos')); // its code may not arrive
  void preencherCidadesPro();
  const [requests] = [loadRequests()];
  if (!isListed) await loadProfissionaisView();
  const wanted = (['pedidos', 'mural'] as const).find((name) => name === query.get('aba'));
  if (wanted) {
    await requests;
    if (!signal.aborted && !tab(wanted).hidden) selectTab(wanted);
  }
  const id = query.get('id');
  if (id && !returning) await openLinked(id, signal);
}

/** A link to one professional, wherever the filters stand. */
async function openLinked(id: string, signal: AbortSignal) {
  try {
    const { professionals } = await get<{ professionals: Profissional[] }>(`/api/profissionais?id=${encodeURIComponent(id)}`, { signal });
    const [pro] = professionals;
    if (pro) openProDetails(pro);
    else avisoRapido('Este anúncio não está mais aqui.', 4000);
  } catch (error) {
    if (!signal.aborted) showError(error);
  }
}
