import { settings } from '../../core/settings';

/** Somebody who has a room open. */
interface Present {
  /** The account, or "guest:" and the visitor's id. */
  key: string;
  /** Null for an account. */
  nickname: string | null;
  /** Where they connect from. */
  address: string;
  at: number;
}

/** Who is in each room, by browser: whoever returns under another name replaces the first. Lost on a restart. */
const rooms = new Map<number, Map<string, Present>>();

export function markPresent(groupId: number, browser: string, one: Omit<Present, 'at'>) {
  const present = rooms.get(groupId) ?? new Map<string, Present>();
  rooms.set(groupId, present.set(browser, { ...one, at: Date.now() }));
}

/** Everybody who is in a room, once. */
export function listPresent(groupId: number) {
  const present = rooms.get(groupId);
  if (!present) return [];
  const oldest = Date.now() - settings.roomPresenceTtlMs;
  for (const [browser, { at }] of present) if (at < oldest) present.delete(browser);
  if (!present.size) rooms.delete(groupId);
  return [...new Map([...present.values()].map((one) => [one.key, one])).values()];
}

export const countPresent = (groupId: number) => listPresent(groupId).length;

/** What a room's presence weighs in the lists: one person can be many visitors, so those of one address count as one. */
export const presenceRank = (groupId: number) =>
  new Set(listPresent(groupId).map(({ key, nickname, address }) => (nickname === null ? key : address))).size;

/** Ids of the rooms that somebody has had open lately. */
export const occupiedRooms = () => [...rooms.keys()];

/** A job: frees the rooms that everybody has left. */
export const dropAbsentPeople = () => occupiedRooms().forEach(listPresent);
