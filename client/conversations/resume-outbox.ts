import { accountKey } from '../shell/device/draft';
import type { openOutbox } from './chat/outbox';
import type { Chat } from './chat/replies';

/** For whoever has signed in: sends what a reload or a bad line has left behind, to people and in rooms. */
export async function startMessages() {
  await Promise.all([resume('dm', () => import('./messages/conversation/messages')), resume('grupo', () => import('./rooms/chat'))]);
}

async function resume(kind: Chat, load: () => Promise<{ outbox: ReturnType<typeof openOutbox> }>) {
  const queue = accountKey(`envio.${kind}-`);
  const places = Object.keys(localStorage).filter((place) => place.startsWith(queue));
  if (!places.length) return;
  const { outbox } = await load();
  for (const chat of new Set(places.map((place) => Number.parseInt(place.slice(queue.length), 10)))) void outbox.sendWaiting(chat);
}
