import { Hono } from 'hono';
import type { Person } from '../../client/feed/records';
import { accounts, requireUser } from '../accounts/accounts';
import { isBlockedPair, personFor } from '../accounts/people';
import { fields, text } from '../core/fields';
import { settings } from '../core/settings';

/** The last sign of life of everybody who has the app open, and the city that they look at. Nobody needs it after a restart. */
const beats = new Map<string, { at: number; city: string }>();

/** Whether somebody has the app open now and does not hide it. */
export const isOnline = (sub: string) => (beats.get(sub)?.at ?? 0) > Date.now() - settings.presenceLife;

/** Everybody who is online, who came last first; with a city, those who live there or look at it. */
function peopleOnline(city: string) {
  for (const sub of beats.keys()) if (!isOnline(sub)) beats.delete(sub);
  const people = [...beats].reverse().map(([sub, beat]) => ({ account: accounts.get(sub), watches: beat.city }));
  return people.flatMap(({ account, watches }) =>
    account && !account.blocked && (!city || watches === city || account.city === city) ? [account] : [],
  );
}

export const presenceRoutes = new Hono()
  .post('/api/presence/heartbeat', async (c) => {
    const { id } = requireUser(c);
    const { city } = await fields(c, { city: text(60) });
    beats.set(id, { at: Date.now(), city });
    return c.body(null, 204); // an answer with JSON would be kept, and these come every minute
  })

  .get('/api/presence/online', (c) => {
    const viewer = requireUser(c);
    const online: Person[] = peopleOnline(c.req.query('city') ?? '')
      .filter(({ id }) => !isBlockedPair(viewer.id, id))
      .map((account) => personFor(viewer, account))
      .sort((a, b) => Number(a.sub === viewer.id) - Number(b.sub === viewer.id)); // oneself last
    return c.json({ online, total: online.length, radio: { total: 0 } });
  });
