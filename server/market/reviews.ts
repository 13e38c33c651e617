import { DAY_MS } from '../../common/time';
import type { Account } from '../accounts/schema';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { memberLimiter } from '../core/limits';
import { sellerReviews } from './schema';

/** Of one seller in a day. Somebody corrects their words; ten new accounts at one address would ruin a name. */
const admitReview = memberLimiter(10, DAY_MS, 3);

/** Keeps what somebody thinks of a seller, in place of what they thought before. */
export function saveReview(
  author: Account,
  seller_sub: string,
  review: Pick<typeof sellerReviews.$inferInsert, 'rating' | 'comment' | 'created_at'>,
) {
  if (!admitReview(author, seller_sub))
    throw new Refusal(429, 'Este vendedor já recebeu muitas avaliações daqui hoje. Tente de novo amanhã.');
  db.insert(sellerReviews)
    .values({ author_sub: author.id, seller_sub, ...review })
    .onConflictDoUpdate({ target: [sellerReviews.author_sub, sellerReviews.seller_sub], set: review })
    .run();
}
