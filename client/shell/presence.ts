import { deviceStorage } from './device/storage';
import { resend } from './net/reachable';
import type { PresenceChoice } from './records';
import { del, get, post, showError } from './request';
import { state } from './state';

const PATH = '/api/presence/heartbeat';

/** "0" while whoever uses this device appears offline. Of a member it is a copy: the choice is their account's, for all their devices. */
const PRESENCE_KEY = 'vorale.presenca.visivel';

export const choosesOnline = () => deviceStorage.get(PRESENCE_KEY) !== '0';

/** Whether somebody is signed in and has not chosen to appear offline. */
export const appearsOnline = () => !!state.user && choosesOnline();

/** Resolves once the server knows the last choice. */
let stored = Promise.resolve();

export function choosePresence(online: boolean) {
  deviceStorage.set(PRESENCE_KEY, online ? '1' : '0');
  stored = stored.then(storeChoice);
}

async function storeChoice() {
  if (!state.user) return;
  const isOnline = choosesOnline();
  await resend((options) => (isOnline ? post(PATH, { city: state.city, chosen: true }, options) : del(PATH, options))).catch(showError);
}

/** Says that a member has the app open, unless they appear offline, and follows what they have chosen on another device. */
export async function sendHeartbeat(city = state.city) {
  await stored;
  if (!state.user) return;
  const asked = stored;
  // A lost one does no harm: the next follows within a minute.
  const choice = await (choosesOnline() ? post<PresenceChoice>(PATH, { city }) : get<PresenceChoice>(PATH)).catch(() => null);
  if (!choice || stored !== asked) return;
  if (choice.online !== undefined) deviceStorage.set(PRESENCE_KEY, choice.online ? '1' : '0');
  else if (!choosesOnline()) choosePresence(false); // chosen here before signing in
}
