import { eq } from 'drizzle-orm';
import { DAY_MS } from '../../../common/time';
import { db } from '../../core/db';
import { createPost } from '../../feed/posts/create';
import { type Listing, listings } from '../schema';

/** Puts a listing into the feed of its city. */
export const announce = ({ id, seller_sub, title, body, city, image_r2_key }: Listing) =>
  createPost({
    author_sub: seller_sub,
    body,
    subject: title,
    city,
    listing_id: id,
    ...(image_r2_key && { media_type: 'image', files: [image_r2_key] }),
  });

/** Puts a listing on the air whose highlight has been paid, for so many days from now. Gives the post that announces it. */
export function publishHighlight(id: number, days: number) {
  const now = Date.now();
  const listing = db
    .update(listings)
    .set({ status: 'ativo', created_at: now, ends_at: now + days * DAY_MS, expired: false })
    .where(eq(listings.id, id))
    .returning()
    .get();
  return announce(listing);
}

export const refuseHighlight = (id: number) => db.update(listings).set({ status: 'recusado' }).where(eq(listings.id, id)).run();
