import { showSignInHint } from '../../shell/account/guest';
import { failureText, isAbort, isUnauthorized, refusalText } from '../../shell/request';
import { state } from '../../shell/state';

/** Invites a guest to join, and says whether it did. */
export function inviteGuest() {
  if (!state.user) void showSignInHint('flash');
  return !state.user;
}

/** Says what did not happen in a debate, and the server's reason if it gave one; without a `text`, the reason alone. */
export function showDebateFailure(error: unknown, text?: string) {
  if (isAbort(error)) return;
  if (isUnauthorized(error)) return void showSignInHint('flash');
  alert(text ? `${text} ${refusalText(error, '')}`.trim() : failureText(error));
}
