import { linkEntrar } from '../account/return';
import { onTap } from '../dom/taps';
import { wait } from '../dom/timing';
import type { Feature } from '../feature';
import { navigateTo, runIsolated, startRouter } from '../router';
import { citiesLoaded, loadSession } from '../session';
import { state } from '../state';
import { documents } from './documents';
import { initialCity } from './initial-city';

const SESSION_WAIT_MS = 1000;
const FIRST_SCREEN_WAIT_MS = 5000;

const here = () => location.pathname + location.search + location.hash;

/** Starts the main page: the features' taps and views, the first screen, and then all that it did not need. */
export async function boot(features: Feature[]) {
  void citiesLoaded();
  state.city = initialCity();
  for (const { start, taps = {} } of features) {
    start?.();
    for (const [selector, load] of Object.entries(taps)) onTap(selector, load);
  }
  const views = features.flatMap((feature) => feature.views ?? []);
  startRouter(views, documents, (screen) => navigateTo(linkEntrar(undefined, screen)));

  const session = loadSession().then(() => {
    if (!state.user && sessionStorage.getItem('vorale_troca_de') !== null && location.pathname !== '/entrar')
      history.replaceState(history.state, '', '/entrar'); // somebody is changing accounts
    return true;
  });
  // The feed is drawn at once: the server knows whose cookie asks. Other views want to know who looks, and the answer is
  // nearly always here before this script is.
  const known = location.pathname !== '/' && (await Promise.race([session, wait(SESSION_WAIT_MS)]));
  const firstScreen = navigateTo(here(), false).catch(() => {});
  await session;
  if (!known) runIsolated(() => navigateTo(here(), false)); // again, for the person whom we know now

  await Promise.race([firstScreen, wait(FIRST_SCREEN_WAIT_MS)]); // it may hang
  for (const task of features.flatMap((feature) => feature.deferred ?? [])) runIsolated(task);
}
