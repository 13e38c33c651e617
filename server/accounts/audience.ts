import { randomUUID } from 'node:crypto';
import { getConnInfo } from '@hono/node-server/conninfo';
import { type Context, Hono } from 'hono';
import { cleanText, fields, Refusal, record } from '../core/fields';
import { Collection } from '../core/store';
import { currentUser, requireUser } from './accounts';

/** What tells how somebody found the app. */
interface Origin {
  referrer: string;
  utm: { utm_source: string; utm_medium: string; utm_campaign: string } | null;
}

interface Device {
  device: 'mobile' | 'tablet' | 'desktop';
  browser: string;
  system: string;
}

/** One look at one page. */
interface Visit extends Origin, Device {
  id: string;
  created_at: number;
  path: string;
  /** Random ids of the browser and of the tab. */
  vid: string;
  sid: string;
  /** The account in use, if any. */
  sub: string | null;
}

/** How an account came to be: the first touch of the browser that it was first seen on. `id` is its `sub`. */
interface Acquisition extends Origin, Device {
  id: string;
  created_at: number;
  path: string;
  vid: string;
  invitedBy: string;
}

export const visits = new Collection<Visit>('visits');
export const acquisitions = new Collection<Acquisition>('acquisitions');

/** Nobody is there to shorten what a beacon brings, so it is cut. */
const cut = (max: number) => (value: unknown) => (typeof value === 'string' ? cleanText(value.slice(0, max)) : '');

const origin = {
  referrer: cut(300),
  utm: record({ utm_source: cut(100), utm_medium: cut(100), utm_campaign: cut(100) }),
};

/** The first that fits; each later one is also part of what the earlier ones call themselves. */
const BROWSERS: [name: string, sign: RegExp][] = [
  ['Edge', /Edg/],
  ['Opera', /OPR|Opera/],
  ['Samsung Internet', /SamsungBrowser/],
  ['Firefox', /Firefox|FxiOS/],
  ['Chrome', /Chrome|CriOS/],
  ['Safari', /Safari/],
];
const SYSTEMS: [name: string, sign: RegExp][] = [
  ['Android', /Android/],
  ['iOS', /iPhone|iPad|iPod/],
  ['Windows', /Windows/],
  ['macOS', /Mac OS/],
  ['ChromeOS', /CrOS/],
  ['Linux', /Linux/],
];

function deviceOf(c: Context): Device {
  const agent = c.req.header('user-agent') ?? '';
  const nameIn = (names: [string, RegExp][]) => names.find(([, sign]) => sign.test(agent))?.[0] ?? 'Outro';
  const tablet = /iPad|Tablet/.test(agent) || (/Android/.test(agent) && !/Mobile/.test(agent));
  return {
    device: tablet ? 'tablet' : /Mobi/.test(agent) ? 'mobile' : 'desktop',
    browser: nameIn(BROWSERS),
    system: nameIn(SYSTEMS),
  };
}

/** Page views of the running minute by where they came from, so that nobody fills the disk with them. */
const minute = { began: 0, views: new Map<string | undefined, number>() };

const VIEWS_A_MINUTE = 240;

function noteView(from: string | undefined) {
  if (Date.now() - minute.began > 60_000) Object.assign(minute, { began: Date.now(), views: new Map() });
  const views = (minute.views.get(from) ?? 0) + 1;
  if (views > VIEWS_A_MINUTE) throw new Refusal(429, 'Foram muitas visitas em pouco tempo.');
  minute.views.set(from, views);
}

/** The longest time that the staff look back. */
const KEPT = 90 * 24 * 3_600_000;

export function forgetOldVisits() {
  for (const { id } of visits.filter(({ created_at }) => created_at < Date.now() - KEPT)) visits.remove(id);
}

export const audienceRoutes = new Hono()
  .post('/api/hit', async (c) => {
    noteView(getConnInfo(c).remote.address);
    const view = await fields(c, { path: cut(300), vid: cut(60), sid: cut(60), ...origin });
    if (view.path.startsWith('/'))
      visits.add({ id: randomUUID(), ...view, ...deviceOf(c), sub: currentUser(c)?.id ?? null, created_at: Date.now() });
    return c.body(null, 204);
  })

  .post('/api/me/acquisition', async (c) => {
    const { id } = requireUser(c);
    const touch = await fields(c, { path: cut(300), vid: cut(60), invitedBy: cut(60), ...origin });
    // Each of a person's devices tells its own story, and the first one is true.
    if (!acquisitions.get(id)) acquisitions.add({ id, ...touch, ...deviceOf(c), created_at: Date.now() });
    return c.json({ ok: true });
  });
