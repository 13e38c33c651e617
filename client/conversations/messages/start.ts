import { placeOf } from '../../shell/draft';

/** For whoever has signed in: sends what a reload or a bad line has left behind. */
export async function startMessages() {
  const queue = placeOf('envio.dm-');
  const places = Object.keys(localStorage).filter((place) => place.startsWith(queue));
  if (!places.length) return;
  const { outbox } = await import('./talk');
  for (const conversation of new Set(places.map((place) => Number.parseInt(place.slice(queue.length), 10))))
    void outbox.sendWaiting(conversation);
}
