import { $ } from '../../shell/dom/query';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import type { ConversationList } from './records';

const listeners: ((list: ConversationList, silent: boolean) => unknown)[] = [];

/** Called with each new list of the person's conversations; `silent` when nothing in it may make a sound. */
export const onConversations = (listener: (list: ConversationList, silent: boolean) => unknown) => listeners.push(listener);

/** Shows on the top bar, and on the app's icon, how many messages wait. */
export function showUnread(total: number | null | undefined) {
  const count = Number(total) || 0;
  const badge = $('#dm-badge');
  if (badge) {
    badge.hidden = !count;
    badge.textContent = count > 99 ? '99+' : String(count);
    badge.parentElement?.setAttribute('aria-label', count ? `Devu Vave, ${count} não ${count === 1 ? 'lida' : 'lidas'}` : 'Devu Vave');
  }
  if (navigator.setAppBadge) void (count ? navigator.setAppBadge(count) : navigator.clearAppBadge()).catch(() => {});
}

let asked = 0;
let answered = 0;

/** Asks what is new in all conversations and tells whoever shows it. Gives the list, or nothing where it could not be had. */
export async function pollDmBadge(silent = false) {
  if (!state.user) return;
  const mine = ++asked;
  const list = await api<ConversationList>('/api/conversations').catch(() => null);
  if (!list?.conversations) return;
  if (mine < answered) return list; // a later question was faster: what has been read since would look new
  answered = mine;
  showUnread(list.unreadTotal);
  for (const listener of listeners) listener(list, silent);
  return list;
}
