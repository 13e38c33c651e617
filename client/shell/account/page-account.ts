import { ACCOUNT_HEADER } from '../../../common/account-header';
import { reloadBlocker } from '../boot/reload-guard';
import { tabStorage } from '../device/storage';
import { wait } from '../dom/timing';

/** The account that this page shows: empty for a guest, undefined until the server has named it. Every request names it. */
let shown: string | undefined;
/** The one that the browser is to have, which is another one while a page that changed it is on its way out. */
let expected: string | undefined;

export const accountHeaders = (): Record<string, string> => (shown === undefined ? {} : { [ACCOUNT_HEADER]: shown });

/** The page has drawn itself for an account. */
export function setShownAccount(sub: string) {
  shown = sub;
}

export function setExpectedAccount(sub: string) {
  expected = sub;
}

/**
 * Learns from a reply whom the page speaks for, where no session was loaded: the panel, the studio. True where the server refused
 * the request because the browser has gone over to another account; the page then follows it.
 */
export function isForOtherAccount(status: number, answered: string | null) {
  if (answered === null) return false;
  shown ??= answered;
  if (answered === shown) {
    hideSignedOut?.();
    hideSignedOut = undefined;
    return false;
  }
  const isRefused = status === 409;
  if (!following && (isRefused || (!answered && !hideSignedOut))) void followBrowser();
  return isRefused;
}

let showSignedOut = () => () => {};
let hideSignedOut: (() => void) | undefined;

/**
 * Sets how the page says that its account is signed out here, by a new password that was set on the phone, say: else it would go on
 * looking as if messages, calls and orders arrived. `show` gives what takes it back.
 */
export const setSignedOutNotice = (show: typeof showSignedOut) => (showSignedOut = show);

/** Set while a page loads because the browser has gone over to another account by itself: the new page says so. */
export const FOLLOWED_KEY = 'vorale_seguiu_conta';

/** However many requests are refused, the page reloads once: each reload would cancel the one before. */
let following = false;

/** Asks first: this page may have changed the account itself, and be about to say so. */
async function followBrowser() {
  following = true;
  // The background worker holds a reply for the plain address, from when the page was loaded.
  const reply = await fetch('/api/session?now').catch(() => null);
  const user = reply?.ok && (await reply.json()).user;
  if (!user || user.sub === ownAccount()) {
    following = false;
    if (user === null && ownAccount()) hideSignedOut ??= showSignedOut();
    return;
  }
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur(); // a draft is safe once nobody types into it
  const question = `Este navegador passou para a conta de ${user.name}, e daqui nada mais é enviado. Abrir a página de novo? O que você escreveu e não enviou se perde: se precisar dele, cancele e copie antes.`;
  if (reloadBlocker() === 'writing' && !confirm(question)) return;
  tabStorage.set(FOLLOWED_KEY, '1');
  await reloadIfOtherThan(user.sub);
}

/** How long a reload may take before it counts as refused. The browser's question does not count. */
const RELOAD_MS = 3000;

const ownAccount = () => expected ?? shown;

/** Loads the page anew where it belongs to another account than the browser's. What somebody was writing waits for them in their drafts. */
export async function reloadIfOtherThan(sub: string) {
  const own = ownAccount();
  if (own === undefined || sub === own) return;
  document.body.hidden = true; // nothing of the former account shows while the page loads
  location.reload();
  if (reloadBlocker() !== 'recording') return;
  await wait(RELOAD_MS);
  document.body.hidden = false; // somebody has chosen to stay, and needs the page to save the recording
  while (reloadBlocker() === 'recording') await wait(1000);
  void reloadIfOtherThan(sub);
}
