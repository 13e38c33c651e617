import type { Context } from 'hono';
import { every } from 'hono/combine';
import * as z from 'zod';
import { MINUTE_MS } from '../../../common/time';
import type { Account } from '../../accounts/schema';
import { Refusal } from '../../core/errors';
import { atMost, limitTo } from '../../core/limits';
import { deleteMedia, keepMedia, type StagedFile, stageUpload } from '../../media/media';
import { processUpload } from '../../media/process';

/*
 * Photos of stores and menus travel inside the JSON of their form, as a data address. Null leaves the photo that is there.
 */

const MAX_PHOTO_BYTES = 3 * 1024 * 1024; // the panel sends them with 1600 pixels at most
const MAX_REQUEST_BYTES = 4.5 * 1024 * 1024;
const isTooLarge = 'Esta foto é grande demais. Escolha outra ou diminua.';

/** After `acceptsFiles`, on a route that reads such a form: so much JSON holds up everybody while it is parsed. */
export const limitPhoto = every(atMost(60, MINUTE_MS), limitTo(MAX_REQUEST_BYTES, isTooLarge));

const PHOTO_ADDRESS = /^data:image\/[\w.+-]+;base64,/;

/** The file in a form's `foto`; null where none was chosen. */
export const photoField = z
  .string('A foto veio em um formato que não entendemos.')
  .regex(PHOTO_ADDRESS, 'A foto veio em um formato que não entendemos.')
  .nullish()
  .transform((address) => (address ? Buffer.from(address.replace(PHOTO_ADDRESS, ''), 'base64') : null));

/** Turns a sent photo upright and shrinks it. */
export function processPhoto(c: Context, file: Buffer) {
  if (file.length > MAX_PHOTO_BYTES) throw new Refusal(413, isTooLarge);
  return processUpload(file, ['photo'], { c });
}

/** Before the transaction: the photo is on the disk, and is removed again unless `replacePhoto` keeps it. */
export const stagePhoto = async (c: Context, file: Buffer | null) => file && stageUpload(c, await processPhoto(c, file), 'loja');

/** In the transaction: the key of the photo from now on. The one that it replaces is deleted. */
export function replacePhoto(me: Account, staged: StagedFile | null, former: string | null = null) {
  if (!staged) return former;
  if (former) deleteMedia(former);
  return keepMedia(staged, me.id).key;
}
