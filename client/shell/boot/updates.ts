import { $ } from '../dom/query';
import { element, html } from '../html';
import { confirmarAcao } from '../sheet';
import { showBar } from '../toast';
import { preloadPaths } from './preload';
import { type Activity, reloadBlocker } from './reload-guard';

const MINUTE = 60_000;

/** Whether somebody has accepted the new version on this page. */
let accepted = false;

/** What an update in the middle of it costs. */
const LOSS: Record<Activity, string> = {
  talking: 'A chamada cai.',
  recording: 'A gravação se perde.',
  sending: 'O que está sendo enviado para no meio.',
  writing: 'O que você escreveu ou escolheu e ainda não enviou se perde.',
};

/** Whether a fresh page takes nothing from the person, or only what they let go. */
export async function agreeToReload() {
  const work = reloadBlocker();
  return !work || confirmarAcao('Atualizar agora?', 'Atualizar agora', { desc: LOSS[work], cancelar: 'Terminar antes' });
}

/** Starts the background worker, and offers each new version of the app. */
export function startUpdates() {
  watchBuild();
  if (!('serviceWorker' in navigator)) return;
  if (document.readyState === 'complete') void register();
  else addEventListener('load', register);
}

async function register() {
  const { serviceWorker } = navigator;
  let controlled = !!serviceWorker.controller;
  serviceWorker.addEventListener('controllerchange', () => {
    if (controlled) return void startAfresh();
    controlled = true;
    // The first worker brings nothing new. It was not there for the first answers, so it gets them now, to keep them.
    for (const address of preloadPaths('/')) void fetch(address).catch(() => {});
  });
  const types = window.trustedTypes?.createPolicy('worker', { createScriptURL: (address) => address });
  const registration = await serviceWorker.register((types?.createScriptURL('/worker.js') ?? '/worker.js') as string).catch(() => null);
  if (!registration) return;

  const follow = (worker: ServiceWorker | null) =>
    worker?.addEventListener('statechange', () => worker.state === 'installed' && mostrarAvisoAtualizacao(registration));
  follow(registration.installing);
  registration.addEventListener('updatefound', () => follow(registration.installing));
  mostrarAvisoAtualizacao(registration);

  const look = () => registration.update().catch(() => {});
  window.setInterval(look, 30 * MINUTE);
  document.addEventListener('visibilitychange', () => document.hidden || look());
}

/** Offers a version that waits. The first one on a device has nothing to take the place of. */
export function mostrarAvisoAtualizacao(registration: ServiceWorkerRegistration) {
  if (!registration.waiting || !navigator.serviceWorker.controller || $('#atualiza-app')) return;
  const bar = element(html`
    <div class="toast" id="atualiza-app" role="status">
      <span><b>Versão nova do Voralê</b><br><small>Toque para atualizar</small></span><button>Atualizar</button>
    </div>`);
  const button = $('button', bar) as HTMLButtonElement;
  button.addEventListener('click', async () => {
    if (!(await agreeToReload())) return;
    accepted = true;
    button.textContent = 'Atualizando…';
    if (registration.waiting) registration.waiting.postMessage({ type: 'SKIP_WAITING' });
    else location.reload(); // another tab was faster
  });
  showBar(bar);
}

let starting = false;

/** Loads the page of the new version, once, when nobody loses anything by it. */
async function startAfresh() {
  if (starting) return;
  starting = true;
  while (!accepted && reloadBlocker()) await new Promise((resolve) => window.setTimeout(resolve, 1000));
  location.reload();
}

/** A page that stays open for days asks by itself whether it is the newest: at most one reload for each build. */
function watchBuild() {
  const { build } = document.documentElement.dataset;
  if (!build) return;
  const mark = `vorale-build-${build}`;
  let looking = false;
  async function look() {
    if (looking || document.hidden || sessionStorage.getItem(mark) === 'reloaded') return;
    looking = true;
    const newest = await newestBuild().catch(() => undefined);
    looking = false;
    if (!newest || newest === build || reloadBlocker()) return; // the next look finds it again
    sessionStorage.setItem(mark, 'reloaded');
    location.reload();
  }
  window.setTimeout(look, MINUTE / 3);
  window.setInterval(look, 15 * MINUTE);
  document.addEventListener('visibilitychange', look);
}

async function newestBuild() {
  const reply = await fetch(`${location.pathname}?_ver=${Date.now()}`, { cache: 'no-store' });
  return /<html[^>]*\sdata-build="([^"]+)"/.exec(await reply.text())?.[1];
}
