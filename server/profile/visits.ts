import { and, desc, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Visitor } from '../../client/profile/records';
import { member, requireUser } from '../accounts/access';
import { isListedFor } from '../accounts/blocks';
import { attachedToAccount } from '../accounts/deletion';
import { personOr404 } from '../accounts/people';
import { accounts } from '../accounts/schema';
import { db } from '../core/db';
import { pageSize } from '../core/paging';
import { write } from '../core/write';
import { profileVisits } from './schema';

attachedToAccount(({ id }) => [{ table: profileVisits, where: eq(profileVisits.owner_sub, id) }]);

export const visitRoutes = new Hono()
  /** The client reports a look at a profile: reading the record alone also serves a conversation's header. */
  .post('/api/users/:sub/visit', member, (c) =>
    write(c, () => {
      const visitor = requireUser(c);
      const owner = personOr404(visitor, c.req.param('sub'));
      const visit = { owner_sub: owner.id, visitor_sub: visitor.id, viewed_at: Date.now() };
      if (owner.id !== visitor.id) {
        db.insert(profileVisits)
          .values(visit)
          .onConflictDoUpdate({ target: [profileVisits.owner_sub, profileVisits.visitor_sub], set: { viewed_at: visit.viewed_at } })
          .run();
      }
    }),
  )

  /** Who looked at one's own profile, the latest first. */
  .get('/api/profile/visitors', member, (c) => {
    const me = requireUser(c);
    const visitors = db
      .select({ sub: accounts.id, name: accounts.name, picture: accounts.picture, viewed_at: profileVisits.viewed_at })
      .from(profileVisits)
      .innerJoin(accounts, eq(accounts.id, profileVisits.visitor_sub))
      .where(and(eq(profileVisits.owner_sub, me.id), isListedFor(me.id, accounts.id)))
      .orderBy(desc(profileVisits.viewed_at))
      .limit(pageSize(c, 50))
      .all();
    return c.json<{ visitors: Visitor[] }>({ visitors });
  });
