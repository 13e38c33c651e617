import { index, primaryKey, sqliteTable } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../accounts/schema';
import { createdAt } from '../core/columns';

/** When somebody last looked at a profile. */
export const profileVisits = sqliteTable(
  'profile_visits',
  { owner_sub: accountRef(), visitor_sub: accountRef(), viewed_at: createdAt() },
  (t) => [
    primaryKey({ columns: [t.owner_sub, t.visitor_sub] }),
    index('profile_visits_viewed').on(t.owner_sub, t.viewed_at),
    index('profile_visits_visitor').on(t.visitor_sub),
  ],
);
