import { settings } from '../../core/settings';

/** When each participant's page last gave a sign of life, by debate. Nobody says goodbye; a restart forgets all of it. */
const rooms = new Map<number, Map<number, number>>();

/** When each debate was last in use: a debater or its creator had it open, or somebody wrote in it. */
const lastUses = new Map<number, number>();

/** Since the start of the process. The time of day may jump, and whoever is there would seem to have gone. */
const now = () => performance.now();

/** What was never seen counts from the start: after a restart the pages get that long to be heard of again. */
const isWithin = (lastMs: number, at = 0) => now() - at < lastMs;
const isRecent = (at?: number) => isWithin(settings.debateTimeoutMs, at);

export function markPresent(debateId: number, participantId: number) {
  const room = rooms.get(debateId) ?? new Map<number, number>();
  rooms.set(debateId, room.set(participantId, now()));
}

export const isPresent = (debateId: number, participantId: number) => isRecent(rooms.get(debateId)?.get(participantId));

export const countPresent = (debateId: number) => [...(rooms.get(debateId)?.values() ?? [])].filter(isRecent).length;

export const markAbsent = (debateId: number, participantId: number) => void rooms.get(debateId)?.delete(participantId);

export const markInUse = (debateId: number) => void lastUses.set(debateId, now());

export const isAbandoned = (debateId: number) => !isWithin(settings.debateIdleMs, lastUses.get(debateId));

/** A job: forgets whoever has gone. */
export function forgetAbsent() {
  for (const [debateId, room] of rooms) {
    for (const [id, at] of room) if (!isRecent(at)) room.delete(id);
    if (!room.size) rooms.delete(debateId);
  }
  for (const debateId of lastUses.keys()) if (isAbandoned(debateId)) lastUses.delete(debateId);
}
