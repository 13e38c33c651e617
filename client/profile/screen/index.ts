import { keepPlace } from '../../feed';
import { $, must } from '../../shell/dom/query';
import { html } from '../../shell/html';
import { get, isMissing, post, refusalText, showError } from '../../shell/request';
import { goBack, type Route, reopenView } from '../../shell/router';
import { sessionKnown } from '../../shell/session';
import { state } from '../../shell/state';
import { missingBlock } from '../../shell/ui/retry';
import { abrirModalPessoas, type PeopleList } from '../people';
import type { Profile } from '../records';
import { clearHeader, drawHeader, onTabChosen } from './header';
import { carregarAbaPerfil, keepList, list, loadPage, requestPage, startList } from './list';
import { openPersonOptions } from './options';
import { perfil } from './state';
import { view } from './view';

/** What was on screen at a history entry, so that going back finds the same cards at the same height. */
interface Visit {
  viewer: string | undefined;
  sub: string;
  data: Profile;
  list: ReturnType<typeof keepList>;
}

const MAX_VISITS = 8;
const visits = new Map<number, Visit>();
/** Ends when the view is left. */
let shown: AbortSignal | undefined;

onTabChosen((tab) => {
  perfil.tab = tab;
  return carregarAbaPerfil(true);
});
must('#profile-back', view).addEventListener('click', () => goBack());
const options = must('#btn-profile-options', view);
options.addEventListener('click', () => {
  if (perfil.data) openPersonOptions(perfil.data.profile, options).catch((error) => showError(error));
});
view.addEventListener('click', ({ target }) => {
  if ((target as Element).closest('[data-retry]')) void reopenView();
  const kind = (target as Element).closest<HTMLElement>('[data-people]')?.dataset.people;
  if (kind) void abrirModalPessoas(kind as PeopleList, perfil.sub);
});
window.refreshProfile = () => shown && refreshProfile(shown);

/** Whose profile an address names: an id or "@" and a handle; one's own where it names none. */
const perfilSub = (query: URLSearchParams) => query.get('u') || query.get('sub') || state.user?.sub;

export async function showPerfilView(route: Route) {
  await sessionKnown;
  const { query, signal, returning } = route;
  if (signal.aborted) return;
  shown = signal;
  const entry: number = history.state?.entry ?? 0;
  const sub = perfilSub(query);
  const visit = visits.get(entry);
  visits.delete(entry);
  if (visit && returning && visit.sub === sub && visit.viewer === state.user?.sub) {
    Object.assign(perfil, { sub, data: visit.data });
    visit.list.restore(signal);
    drawHeader(visit.data);
    void refreshProfile(signal); // they may have been followed or edited since
  } else {
    visit?.list.drop();
    if (!sub) return showNobody();
    if (!(await openProfile(sub, signal))) return;
  }
  keepPlace(route, list);
  signal.addEventListener('abort', () => keepVisit(entry));
}

function showNobody() {
  Object.assign(perfil, { sub: '', data: null });
  clearHeader('Meu Perfil', 'Entre com sua conta para ver e editar o seu perfil.');
  startList(html`<p class="loading"><a class="btn" href="/entrar">Entrar na Voralê</a></p>`);
}

/** Resolves with whether the profile is on screen. */
async function openProfile(sub: string, signal: AbortSignal) {
  if (sub !== perfil.sub || !perfil.data) {
    Object.assign(perfil, { sub, data: null });
    clearHeader('…');
    view.classList.add('waiting');
  }
  startList(html`<p class="loading">Carregando…</p>`, signal);
  const firstPage = requestPage();
  const data = await loadProfile(sub, signal);
  if (!data) return false;
  if (state.user && !data.isMe) void post(`/api/users/${encodeURIComponent(data.profile.sub)}/visit`).catch(() => {}); // nobody waits for it
  if (data.trazi) startList(html``);
  else await loadPage(firstPage);
  return !signal.aborted;
}

const fetchProfile = (sub: string, signal: AbortSignal) => get<Profile>(`/api/profile?sub=${encodeURIComponent(sub)}`, { signal });

/** Loads the header. After a failure nobody is shown, so that no button acts on somebody else. */
async function loadProfile(sub: string, signal: AbortSignal) {
  try {
    const data = await fetchProfile(sub, signal);
    perfil.data = data;
    drawHeader(data);
    return data;
  } catch (error) {
    if (signal.aborted) return null;
    perfil.data = null;
    const text = refusalText(error, 'Não foi possível carregar este perfil.');
    clearHeader('Perfil', isMissing(error) ? '' : text);
    view.classList.toggle('missing', isMissing(error));
    startList(html`${!isMissing(error) && html`<p class="loading"><button class="btn quiet" data-retry>Tentar de novo</button></p>`}`);
    if (isMissing(error)) list.append(missingBlock(text, { href: '/', label: 'Voltar à Zazur' }));
    return null;
  }
}

/** Brings the header up to date over the same list. Without an answer it stays as it is. */
async function refreshProfile(signal: AbortSignal) {
  const former = perfil.data;
  if (!former) return;
  const drawn = JSON.stringify(former);
  try {
    const data = await fetchProfile(former.profile.sub, signal);
    perfil.data = data;
    if (JSON.stringify(data) !== drawn) drawHeader(data);
  } catch (error) {
    if (!signal.aborted && isMissing(error)) await reopenView();
  }
}

function keepVisit(entry: number) {
  const { sub, data } = perfil;
  if (!data || $('.loading', list)) return;
  visits.set(entry, { viewer: state.user?.sub, sub, data, list: keepList() });
  for (const [oldest, visit] of visits) {
    if (visits.size <= MAX_VISITS) return;
    visit.list.drop();
    visits.delete(oldest);
  }
}
