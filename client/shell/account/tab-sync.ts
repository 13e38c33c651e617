import { reloadBlocker } from '../boot/reload-guard';
import { eraseLeftovers } from '../device/draft';
import { deviceStorage } from '../device/storage';
import { wait } from '../dom/timing';

/** The account that was last in use on this device; missing for a guest. The page's head reads it, too. */
const ACCOUNT_KEY = 'vorale.membro';

/** All tabs of a browser share one session, so a tab reloads when another reports a different account. */
const channel = new BroadcastChannel('vorale.conta');
/** The account that this page shows; undefined until the session has answered. */
let account: string | undefined;

/** The account that was last in use on this device; empty for a guest. */
export const lastAccount = () => deviceStorage.get(ACCOUNT_KEY) ?? '';

/**
 * Records which account is in use (empty for a guest), and announces a change to the other pages. Only a change: any message
 * evicts the pages in the back/forward cache, which is right after a sign-out and otherwise loses the reader's place.
 */
export function syncAccount(sub: string) {
  account = sub;
  eraseLeftovers(sub);
  if (sub === lastAccount()) return;
  if (sub) deviceStorage.set(ACCOUNT_KEY, sub);
  else deviceStorage.remove(ACCOUNT_KEY);
  channel.postMessage(sub);
}

/** How long a reload may take before it counts as refused. The browser's question does not count. */
const RELOAD_MS = 3000;

async function reloadIfOtherThan(sub: string) {
  if (account === undefined || sub === account) return;
  document.body.hidden = true; // nothing of the former account shows while the page loads
  location.reload();
  if (reloadBlocker() !== 'recording') return;
  await wait(RELOAD_MS);
  document.body.hidden = false; // somebody has chosen to stay, and needs the page to save the recording
  while (reloadBlocker() === 'recording') await wait(1000);
  void reloadIfOtherThan(sub);
}

// A page that starts as a guest's draws itself before the session answers.
if (!lastAccount()) eraseLeftovers('');

channel.onmessage = ({ data }) => reloadIfOtherThan(data);
// Not every browser evicts a cached page on a message.
addEventListener('pageshow', ({ persisted }) => persisted && reloadIfOtherThan(lastAccount()));
