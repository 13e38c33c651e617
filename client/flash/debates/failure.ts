import { showSignInHint } from '../../shell/account/guest';
import { isAbort, isUnauthorized, refusalText } from '../../shell/request';
import { state } from '../../shell/state';

/** Invites a guest to join, and says whether it did. */
export function inviteGuest() {
  if (!state.user) void showSignInHint('flash');
  return !state.user;
}

/** Says what did not happen in a debate, and the server's reason if it gave one: after the `text`, or alone where it says enough. */
export function showDebateFailure(error: unknown, text: string, reasonSaysEnough = false) {
  if (isAbort(error)) return;
  if (isUnauthorized(error)) return void showSignInHint('flash');
  const reason = refusalText(error, text);
  alert(reason === text || reasonSaysEnough ? reason : `${text} ${reason}`);
}
