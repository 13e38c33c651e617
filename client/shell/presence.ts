import { accountKey } from './device/draft';
import { deviceStorage } from './device/storage';
import { resend } from './net/reachable';
import type { PresenceChoice } from './records';
import { del, get, post, showError } from './request';
import { state } from './state';

const PATH = '/api/presence/heartbeat';

/** "0" where a guest of this device appears offline, who may sign in later on. Earlier versions kept members' choices here, too. */
const GUEST_KEY = 'vorale.presenca.visivel';

/** A copy of a member's choice, which is their account's, for all their devices. */
const choiceKey = () => (state.user ? accountKey('presenca') : GUEST_KEY);
/** There while the server has not confirmed the choice. */
const unsentKey = () => accountKey('presenca.nova');

export const choosesOnline = () => (deviceStorage.get(choiceKey()) ?? deviceStorage.get(GUEST_KEY)) !== '0';

/** A guest's choice is for the first member who signs in, and not for the next account on this device. */
function keepChoice(online: boolean) {
  deviceStorage.set(choiceKey(), online ? '1' : '0');
  if (state.user) deviceStorage.remove(GUEST_KEY);
}

/** Whether somebody is signed in and has not chosen to appear offline. */
export const appearsOnline = () => !!state.user && choosesOnline();

/** Resolves once the server knows the last choice. */
let stored = Promise.resolve();

export function choosePresence(online: boolean) {
  keepChoice(online);
  if (!state.user) return;
  deviceStorage.set(unsentKey(), '1');
  stored = stored.then(storeChoice);
}

async function storeChoice() {
  if (!state.user) return;
  const isOnline = choosesOnline();
  await resend((options) => (isOnline ? post(PATH, { city: state.city, chosen: true }, options) : del(PATH, options)))
    .then(() => isOnline === choosesOnline() && deviceStorage.remove(unsentKey()))
    .catch(showError);
}

/**
 * Says that a member has the app open, unless they appear offline, and follows what they have chosen on another device. A choice that
 * did not arrive, because the app was closed or had no connection, goes along.
 */
export async function sendHeartbeat(city = state.city) {
  await stored;
  if (!state.user) return;
  const asked = stored;
  const chosen = !!deviceStorage.get(unsentKey());
  const send = () => {
    if (choosesOnline()) return post<PresenceChoice>(PATH, { city, chosen });
    return chosen ? del<PresenceChoice>(PATH) : get<PresenceChoice>(PATH);
  };
  const choice = await send().catch(() => null); // a lost one does no harm: the next follows within a minute
  if (!choice || stored !== asked) return;
  deviceStorage.remove(unsentKey());
  if (choice.online !== undefined) keepChoice(choice.online);
  else if (!choosesOnline()) choosePresence(false); // chosen here before signing in
}
