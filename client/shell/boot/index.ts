import { linkEntrar } from '../account/return';
import { lastAccount } from '../account/tab-sync';
import { citiesLoaded } from '../city';
import { tabStorage } from '../device/storage';
import { onTap } from '../dom/taps';
import { painted, wait } from '../dom/timing';
import type { Feature } from '../feature';
import { element, html } from '../html';
import { navigateTo, reopenForSession, reopenView, runIsolated, startRouter } from '../router';
import { loadSession, onSession, TROCA_CONTA_KEY } from '../session';
import { state } from '../state';
import { showBar } from '../toast';
import { documents } from './documents';
import { initialCity } from './initial-city';
import { retryUntilDone, STARTUP_TIMEOUT_MS } from './retry';

const SESSION_WAIT_MS = 1000;
const FIRST_SCREEN_WAIT_MS = 5000;

/** Starts the main page: the features' taps and views, the first screen, and then all that it did not need. */
export async function boot(features: Feature[]) {
  void citiesLoaded();
  state.city = initialCity();
  for (const { start, taps = {} } of features) {
    if (start) runIsolated(start);
    for (const [selector, load] of Object.entries(taps)) onTap(selector, load);
  }
  const views = features.flatMap((feature) => feature.views ?? []);
  startRouter(views, documents, (screen) => navigateTo(linkEntrar(undefined, screen)));

  const session = startSession().then(() => true);
  // The feed is drawn at once: the server knows whose cookie asks. Other views depend on the user, and the session has
  // nearly always arrived before this script.
  const known = location.pathname !== '/' && (await Promise.race([session, wait(SESSION_WAIT_MS)]));
  const firstScreen = reopenView();
  await session;
  // What a late session opens again is the first screen, too: all the rest would be asked for before it.
  const drawn = known ? firstScreen : reopenForSession() || firstScreen;

  await Promise.race([drawn, wait(FIRST_SCREEN_WAIT_MS)]); // it may hang
  await painted();
  for (const task of features.flatMap((feature) => feature.deferred ?? [])) runIsolated(task);
}

async function startSession() {
  if (!(await loadSession(STARTUP_TIMEOUT_MS))) return retrySession();
  const switchingAccounts = !state.user && tabStorage.get(TROCA_CONTA_KEY) !== null;
  if (switchingAccounts && location.pathname !== '/entrar') history.replaceState(history.state, '', '/entrar');
}

/** Without an answer the page starts as a guest's and keeps asking. Whoever was signed in here is told why. */
function retrySession() {
  if (lastAccount()) onSession(showBar(element(html`<p class="toast" role="status">Não deu para abrir sua conta. Tentando de novo…</p>`)));
  retryUntilDone(async () => {
    const answered = await loadSession();
    if (state.user) void reopenForSession();
    return answered;
  });
}
