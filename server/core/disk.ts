import { statfsSync } from 'node:fs';
import { Refusal } from './errors';
import { settings } from './settings';

/** Kept for the database: on a full disk, nobody can write a text or even sign out. */
const MIN_FREE_BYTES = 1024 ** 3;

/** Whether the data folder's disk has room for that much more. */
export function hasRoomFor(bytes: number) {
  const { bavail, bsize } = statfsSync(settings.dataDir);
  return bavail * bsize - bytes > MIN_FREE_BYTES;
}

/** For what people send. */
export function requireRoomFor(bytes: number) {
  if (hasRoomFor(bytes)) return;
  console.error('Há menos de 1 GB livre no disco: a Voralê não recebe arquivos até haver mais.');
  throw new Refusal(507, 'A Voralê está sem espaço para arquivos agora. Tente de novo mais tarde.');
}
