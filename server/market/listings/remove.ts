import { eq, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { deletePost, onRemovalByStaff } from '../../feed/posts/delete';
import { posts } from '../../feed/schema';
import { deleteMedia } from '../../media/media';
import { media } from '../../media/schema';
import { countsAsUse } from '../../media/unused';
import { type Listing, listings } from '../schema';

/**
 * Deletes a listing with its photos and the post that announces it. Its orders stay, and so do photos that another of the
 * seller's listings shows: a second tab may have published the same draft.
 */
export function removeListing({ id, seller_sub, image_r2_key, photos }: Listing) {
  const announcing = db.select().from(posts).where(eq(posts.listing_id, id)).all();
  db.delete(listings).where(eq(listings.id, id)).run();
  for (const post of announcing) deletePost(post, { id: seller_sub }, '');
  const others = db.select().from(listings).where(eq(listings.seller_sub, seller_sub)).all();
  const stillShown = new Set(others.flatMap(photosOf));
  for (const key of photosOf({ image_r2_key, photos })) if (!stillShown.has(key)) deleteMedia(key);
}

onRemovalByStaff(({ listing_id }) => {
  const listing = listing_id && db.select().from(listings).where(eq(listings.id, listing_id)).get();
  if (listing) removeListing(listing);
});

countsAsUse(sql`exists (
  select 1 from ${listings}, json_each(${listings.photos}) photo
  where ${listings.seller_sub} = ${media.owner_sub} and photo.value = ${media.key})`);

const photosOf = ({ image_r2_key, photos }: Pick<Listing, 'image_r2_key' | 'photos'>) =>
  [image_r2_key, ...photos].filter((key) => key !== null);
