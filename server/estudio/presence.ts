import type { MembroEstudio } from '../../client/estudio/records';
import { MINUTE_MS } from '../../common/time';
import { settings } from '../core/settings';
import { createHeartbeats } from '../realtime/heartbeats';

export type Role = MembroEstudio['papel'];

/** A camera's page polls for the first time once its person has answered the browser's question about camera and microphone. */
const FIRST_POLL_MS = 5 * MINUTE_MS;

const patienceMs: Record<Role, number> = { diretor: settings.studioDirectorMs, fonte: settings.studioCameraMs };

const pollers = createHeartbeats(Math.max(...Object.values(patienceMs)));
const newcomers = createHeartbeats(FIRST_POLL_MS);

const keyOf = (code: string, sub: string, role: Role) => `${code} ${role} ${sub}`;

export const markEntered = (code: string, sub: string) => newcomers.beat(keyOf(code, sub, 'fonte'));

export function markPolled(code: string, sub: string, role: Role) {
  pollers.beat(keyOf(code, sub, role));
  newcomers.forget(keyOf(code, sub, role));
}

/** Whether a page still holds the place. After a restart, pages get their time to poll again. */
export function isPresent(code: string, sub: string, role: Role) {
  const key = keyOf(code, sub, role);
  return pollers.isAlive(key, patienceMs[role]) || newcomers.isAlive(key) || process.uptime() * 1000 < patienceMs[role];
}
