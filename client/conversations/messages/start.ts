import { placeOf } from '../../shell/draft';

/** For whoever has signed in: sends what a reload or a bad line has left behind. */
export async function startMessages() {
  const unsent = Object.keys(localStorage).filter((place) => place.startsWith(placeOf('envio.')));
  const conversations = new Set(unsent.map((place) => Number(place.slice(placeOf('envio.').length).split('.')[0])));
  if (!conversations.size) return;
  const { sendWaiting } = await import('./send');
  for (const conversation of conversations) void sendWaiting(conversation);
}
