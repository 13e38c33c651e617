import { FOLLOWED_KEY, setShownAccount } from './account/page-account';
import { syncAccount } from './account/tab-sync';
import { tabStorage } from './device/storage';
import type { User } from './records';
import { get } from './request';
import { runIsolated } from './router';
import { state } from './state';
import { avisoRapido } from './toast';

/** Holds the label of the account that was left by an account switch, until the next one has signed in. */
export const TROCA_CONTA_KEY = 'vorale_troca_de';

const listeners: ((user: User | null) => unknown)[] = [];
let loaded = false;

/** Called whenever the page learns who is signed in. */
export const onSession = (listener: (user: User | null) => unknown) => listeners.push(listener);

/** Resolves once the page knows who is signed in. */
export const sessionKnown = new Promise((resolve) => onSession(resolve));

/** Runs `start` for whoever is signed in, now or later. */
export function forMembers(start: () => unknown) {
  onSession((user) => user && start());
  return state.user && start();
}

/** Loads who is signed in and calls the listeners. False without an answer: the page then starts as a guest's, or stays as it is. */
export async function loadSession(timeoutMs?: number) {
  const reply = await get<{ user: User | null }>('/api/session', timeoutMs ? { timeoutMs } : {}).catch(() => null);
  if (reply) syncAccount(reply.user?.sub ?? '');
  if (reply || !loaded) setUser(reply?.user ?? null, !!reply);
  return !!reply;
}

function setUser(user: User | null, answered: boolean) {
  loaded = true;
  state.user = user;
  if (answered) setShownAccount(user?.sub ?? '');
  state.seloAtivo = null;
  if (user) tabStorage.remove(TROCA_CONTA_KEY);
  if (user && tabStorage.get(FOLLOWED_KEY)) {
    tabStorage.remove(FOLLOWED_KEY);
    avisoRapido(`Este navegador está agora na conta de ${user.name}.`, 6000);
  }
  // These show the elements of class "members" or "guests".
  document.body.classList.toggle('signed-in', !!user);
  document.body.classList.toggle('guest', !user);
  for (const listener of listeners) runIsolated(() => listener(user));
}
