import { lt } from 'drizzle-orm';
import { type Context, Hono } from 'hono';
import * as z from 'zod';
import { brazilianDay } from '../../common/dates';
import { withoutCodes } from '../../common/routes';
import { DAY_MS, MINUTE_MS } from '../../common/time';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import type { Rows } from '../core/little-by-little';
import { cleanText, readBody, record } from '../core/validate';
import { transaction, write } from '../core/write';
import { clientAddress } from '../requests/caller';
import { rateLimiter } from '../requests/limits';
import { anybody, currentUser, member, requireUser } from './access';
import { sourceOf } from './arrivals';
import { acquisitions, visitCounts, visitSessions, visits } from './schema';

/** The longest time that the staff look back. */
const VISIT_LIFE_MS = 90 * DAY_MS;
/** For one address, so that nobody fills the disk with them. On a launch evening two hundred phones behind one look around. */
const allowVisit = rateLimiter(1000, MINUTE_MS);

/** Nobody is there to shorten what a beacon brings, so it is cut instead of refused. */
const truncated = (max: number) =>
  z
    .string()
    .catch('')
    .transform((value) => cleanText(value.slice(0, max)));

const arrivalFields = {
  path: truncated(300),
  vid: truncated(60),
  referrer: truncated(300),
  utm: record({ utm_source: truncated(100), utm_medium: truncated(100), utm_campaign: truncated(100) }),
};

/** The first that fits; each later one is also part of what the earlier ones call themselves. */
const BROWSERS: [name: string, pattern: RegExp][] = [
  ['Edge', /Edg/],
  ['Opera', /OPR|Opera/],
  ['Samsung Internet', /SamsungBrowser/],
  ['Firefox', /Firefox|FxiOS/],
  ['Chrome', /Chrome|CriOS/],
  ['Safari', /Safari/],
];
const SYSTEMS: [name: string, pattern: RegExp][] = [
  ['Android', /Android/],
  ['iOS', /iPhone|iPad|iPod/],
  ['Windows', /Windows/],
  ['macOS', /Mac OS/],
  ['ChromeOS', /CrOS/],
  ['Linux', /Linux/],
];

function describeDevice(c: Context): Pick<typeof visits.$inferInsert, 'device' | 'browser' | 'system'> {
  const agent = c.req.header('user-agent') ?? '';
  const nameIn = (names: [string, RegExp][]) => names.find(([, pattern]) => pattern.test(agent))?.[0] ?? 'Outro';
  const tablet = /iPad|Tablet/.test(agent) || (/Android/.test(agent) && !/Mobile/.test(agent));
  return {
    device: tablet ? 'tablet' : /Mobi/.test(agent) ? 'mobile' : 'desktop',
    browser: nameIn(BROWSERS),
    system: nameIn(SYSTEMS),
  };
}

export function oldVisits(): Rows[] {
  const oldest = Date.now() - VISIT_LIFE_MS;
  return [
    { table: visits, where: lt(visits.created_at, oldest) },
    { table: visitSessions, where: lt(visitSessions.last_at, oldest) },
    { table: visitCounts, where: lt(visitCounts.day, brazilianDay(oldest)) },
  ];
}

/** What is stored of an arrival: no code that opens something, and where it came from. */
const describeArrival = (c: Context, { path, referrer, utm }: { path: string; referrer: string; utm: { utm_source: string } | null }) => ({
  ...utm,
  ...describeDevice(c),
  path: withoutCodes(path),
  source: sourceOf(utm?.utm_source ?? '', referrer, c.req.header('host')),
});

export const audienceRoutes = new Hono()
  .post('/api/hit', anybody, async (c) => {
    if (!allowVisit(clientAddress(c))) throw new Refusal(429, 'Foram muitas visitas em pouco tempo.');
    const { utm, ...view } = await readBody(c, { sid: truncated(60), ...arrivalFields });
    transaction(() => {
      if (view.path.startsWith('/'))
        db.insert(visits)
          .values({ ...view, ...describeArrival(c, { ...view, utm }), account_sub: currentUser(c)?.id })
          .run();
    });
    return c.body(null, 204);
  })

  .post('/api/me/acquisition', member, async (c) => {
    const { utm, invitedBy, ...touch } = await readBody(c, { invitedBy: truncated(60), ...arrivalFields });
    return write(c, () => {
      // Each of a person's devices reports its own first touch, and the first report counts.
      db.insert(acquisitions)
        .values({ ...touch, ...describeArrival(c, { ...touch, utm }), invited_by: invitedBy, account_sub: requireUser(c).id })
        .onConflictDoNothing()
        .run();
    });
  });
