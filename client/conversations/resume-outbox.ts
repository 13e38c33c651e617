import type { Outbox } from './chat/outbox';
import { chatsWithQueue } from './chat/queue';
import type { ChatKind } from './chat/replies';

/** Sends the texts that a reload or a lost connection has left in the queue. The chats' code is loaded only if there are any. */
export async function resumeOutboxes() {
  await Promise.all([resume('dm', () => import('./messages/conversation/messages')), resume('grupo', () => import('./rooms/chat'))]);
}

async function resume(kind: ChatKind, load: () => Promise<{ outbox: Outbox }>) {
  const chatIds = chatsWithQueue(kind);
  if (!chatIds.size) return;
  const { outbox } = await load();
  for (const chatId of chatIds) void outbox.flush(chatId);
}
