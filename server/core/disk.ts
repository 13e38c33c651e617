import { statfsSync } from 'node:fs';
import { settings } from './settings';

/** Kept for the database: on a full disk, nobody can write a text or even sign out. */
const MIN_FREE_BYTES = 1024 ** 3;

/** Whether the data folder's disk has room for that much more. */
export function hasRoomFor(bytes: number) {
  const { bavail, bsize } = statfsSync(settings.dataDir);
  return bavail * bsize - bytes > MIN_FREE_BYTES;
}
