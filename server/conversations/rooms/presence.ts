import { settings } from '../../core/settings';

/** Somebody who has a room open. */
interface Present {
  /** The account, or "guest:" and the visitor's id. */
  key: string;
  nickname: string;
  at: number;
}

/** Who is in each room, by browser: whoever comes back under another name takes the place of the first. Nobody needs it after a restart. */
const rooms = new Map<number, Map<string, Present>>();

/** Everybody who is in a room, once. */
export function peopleIn(room: number) {
  const present = rooms.get(room);
  if (!present) return [];
  for (const [browser, { at }] of present) if (at < Date.now() - settings.roomPresenceLife) present.delete(browser);
  return [...new Map([...present.values()].map((one) => [one.key, one])).values()];
}

export const countIn = (room: number) => peopleIn(room).length;

export function noteIn(room: number, browser: string, key: string, nickname: string) {
  const present = rooms.get(room) ?? new Map<string, Present>();
  rooms.set(room, present.set(browser, { key, nickname, at: Date.now() }));
}
