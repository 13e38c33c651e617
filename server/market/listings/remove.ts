import { eq } from 'drizzle-orm';
import { db } from '../../core/db';
import { deletePost } from '../../feed/posts/delete';
import { posts } from '../../feed/schema';
import { deleteMedia } from '../../media/media';
import { type Listing, listings } from '../schema';

/** Deletes a listing with its photos and the post that announces it. Its orders stay. */
export function removeListing({ id, seller_sub, image_r2_key, photos }: Listing) {
  const announcing = db.select().from(posts).where(eq(posts.listing_id, id)).all();
  db.delete(listings).where(eq(listings.id, id)).run();
  for (const post of announcing) deletePost(post, { id: seller_sub }, '');
  for (const key of [image_r2_key, ...photos]) if (key) deleteMedia(key);
}
