/**
 * All tabs of a browser speak for the same account, so one that hears of another starts afresh. A page that the browser
 * only keeps for going back is dropped by hearing anything: whoever has the device next finds nothing there.
 */
const channel = new BroadcastChannel('vorale.conta');
/** Unknown until the session has answered. */
let account: string | undefined;

channel.onmessage = ({ data }) => {
  if (account !== undefined && data !== account) location.reload();
};

/** Tells the other tabs which account is in use; empty for a guest. */
export function broadcastAccount(sub: string) {
  account = sub;
  channel.postMessage(sub);
}
