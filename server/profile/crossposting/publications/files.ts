import { and, eq, gt, lt, notExists, or } from 'drizzle-orm';
import { db } from '../../../core/db';
import { postFiles } from '../../../feed/schema';
import { deleteMedia } from '../../../media/media';
import { media } from '../../../media/schema';
import { crossposts, crosspostTargets, isOpenTarget } from '../schema';
import { REPEAT_WINDOW_MS } from './publish';

/** Job: a cross-post's file goes a day after it was sent, unless a post in the city's feed shows it or it still has to go out. */
export function deleteOldFiles() {
  const dayAgo = Date.now() - REPEAT_WINDOW_MS;
  const isShown = db.select().from(postFiles).where(eq(postFiles.media_key, media.key));
  const isAwaited = db
    .select({ id: crossposts.id })
    .from(crossposts)
    .innerJoin(crosspostTargets, eq(crosspostTargets.crosspost_id, crossposts.id))
    .where(and(eq(crossposts.media_key, media.key), or(gt(crossposts.send_at, dayAgo), isOpenTarget)));
  // "0" comes after "/", so these are the keys that begin with "transpor/".
  const old = db
    .select({ key: media.key })
    .from(media)
    .where(
      and(gt(media.key, 'transpor/'), lt(media.key, 'transpor0'), lt(media.created_at, dayAgo), notExists(isShown), notExists(isAwaited)),
    )
    .all();
  for (const { key } of old) deleteMedia(key);
}
