import { eq } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { accounts } from '../accounts/schema';
import { db } from '../core/db';

export function fillDemo() {
  // Sílvia's badge is about to end.
  db.update(accounts)
    .set({ badge_until: Date.now() + 3 * DAY_MS })
    .where(eq(accounts.username, 'silvia'))
    .run();
}
