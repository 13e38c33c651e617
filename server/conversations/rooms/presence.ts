import { settings } from '../../core/settings';

/** Somebody who has a room open. */
interface Present {
  /** The account, or "guest:" and the visitor's id. */
  key: string;
  /** Null for an account. */
  nickname: string | null;
  at: number;
}

/**
 * Who is in each room, in the order in which they came. Whoever returns under another name comes last, and the first name stays until
 * it lapses: if one took the other's place, everybody would see whose they are. Lost on a restart.
 */
const rooms = new Map<number, Map<string, Present>>();

export function markPresent(groupId: number, one: Omit<Present, 'at'>) {
  const present = rooms.get(groupId) ?? new Map<string, Present>();
  rooms.set(groupId, present.set(one.key, { ...one, at: Date.now() }));
}

/** Everybody who is in a room, once. */
export function listPresent(groupId: number) {
  const present = rooms.get(groupId);
  if (!present) return [];
  const oldest = Date.now() - settings.roomPresenceTtlMs;
  for (const [key, { at }] of present) if (at < oldest) present.delete(key);
  if (!present.size) rooms.delete(groupId);
  return [...present.values()];
}

/** Without those whom the reader does not see: in a group of two, a number says who is there. */
export const countPresent = (groupId: number, hidden?: Set<string>) => listPresent(groupId).filter(({ key }) => !hidden?.has(key)).length;

/**
 * What a room's presence weighs in the lists. One person can be many visitors, so all of them count as one: by their addresses, the order
 * of the rooms would tell which nicknames use the same internet.
 */
export const presenceRank = (groupId: number, hidden: Set<string>) =>
  new Set(
    listPresent(groupId)
      .filter(({ key }) => !hidden.has(key))
      .map(({ key, nickname }) => (nickname === null ? key : '')),
  ).size;

/** Ids of the rooms that somebody has had open lately. */
export const occupiedRooms = () => [...rooms.keys()];

/** A job: frees the rooms that everybody has left. */
export const dropAbsentPeople = () => occupiedRooms().forEach(listPresent);
