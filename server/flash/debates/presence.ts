import { settings } from '../../core/settings';

/** When each participant's page last gave a sign of life, by debate. Nobody says goodbye; a restart forgets all of it. */
const rooms = new Map<number, Map<number, number>>();

const isRecent = (at = 0) => at > Date.now() - settings.debateTimeoutMs;

export function markPresent(debateId: number, participantId: number) {
  const room = rooms.get(debateId) ?? new Map<number, number>();
  rooms.set(debateId, room.set(participantId, Date.now()));
}

/** After a restart the pages get that long to be heard of again. */
export const isPresent = (debateId: number, participantId: number) =>
  isRecent(rooms.get(debateId)?.get(participantId)) || process.uptime() * 1000 < settings.debateTimeoutMs;

export const listPresent = (debateId: number) => [...(rooms.get(debateId) ?? [])].filter(([, at]) => isRecent(at)).map(([id]) => id);

/** A job: forgets whoever has gone. */
export function forgetAbsent() {
  for (const [debateId, room] of rooms) {
    for (const [id, at] of room) if (!isRecent(at)) room.delete(id);
    if (!room.size) rooms.delete(debateId);
  }
}
