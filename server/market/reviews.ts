import { DAY_MS } from '../../common/time';
import type { Account } from '../accounts/schema';
import { db } from '../core/db';
import { memberLimiter } from '../core/limits';
import { sellerReviews } from './schema';

/** Of one seller in a day. Somebody corrects their words; ten new accounts at one address would ruin a name. */
const reviewsOfSeller = memberLimiter(10, DAY_MS, {
  together: 3,
  refusal: 'Você já avaliou este vendedor muitas vezes hoje. Tente de novo amanhã.',
});

/** Keeps what somebody thinks of a seller, in place of what they thought before. */
export function saveReview(
  author: Account,
  seller_sub: string,
  review: Pick<typeof sellerReviews.$inferInsert, 'rating' | 'comment' | 'created_at'>,
) {
  reviewsOfSeller.require(author, { about: seller_sub });
  db.insert(sellerReviews)
    .values({ author_sub: author.id, seller_sub, ...review })
    .onConflictDoUpdate({ target: [sellerReviews.author_sub, sellerReviews.seller_sub], set: review })
    .run();
}
