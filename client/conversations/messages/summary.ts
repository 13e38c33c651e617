import { $ } from '../../shell/dom/query';
import { latest } from '../../shell/net/latest';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { formatBadgeCount } from '../format';
import type { ConversationList } from './records';

/** `summary` is null where the request failed; `silent` forbids sounds and banners. */
type SummaryListener = (summary: ConversationList | null, silent: boolean) => unknown;

const listeners: SummaryListener[] = [];

/** Called with the outcome of each request for the person's conversations. */
export const onSummary = (listener: SummaryListener) => listeners.push(listener);

/** Shows the number of unread messages on the top bar and on the app's icon. */
export function showUnreadCount(total: number | null | undefined) {
  const count = Number(total) || 0;
  const badge = $('#dm-badge');
  if (badge) {
    badge.hidden = !count;
    badge.textContent = formatBadgeCount(count);
    badge.parentElement?.setAttribute('aria-label', count ? `Devu Vave, ${count} não ${count === 1 ? 'lida' : 'lidas'}` : 'Devu Vave');
  }
  if (navigator.setAppBadge) (count ? navigator.setAppBadge(count) : navigator.clearAppBadge()).catch(() => {}); // not installed
}

// An older reply would show as unread what has been read since.
const nextRequest = latest();

/** Fetches the list of conversations for the badge and for the listeners. */
export async function pollDmBadge(silent = false) {
  if (!state.user) return;
  const signal = nextRequest();
  const summary = await get<ConversationList>('/api/conversations', { signal }).catch(() => null);
  if (signal.aborted) return;
  if (summary) showUnreadCount(summary.unreadTotal);
  for (const listener of listeners) listener(summary, silent);
}
