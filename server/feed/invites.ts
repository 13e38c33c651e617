import { randomBytes } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import type { ConviteStats } from '../../client/feed/records';
import { type Account, accounts, currentUser, requireUser } from '../accounts/accounts';
import { isBlockedPair } from '../accounts/people';
import { settings } from '../core/settings';
import { Collection } from '../core/store';

/** Somebody's invitation; `id` is the code in its link. */
interface Invite {
  id: string;
  sub: string;
  /** The accounts that came by it. */
  accepted: string[];
}

export const invites = new Collection<Invite>('invites');

/** This many friends make an ambassador of the city. */
const GOAL = 3;

/** Keeps the code for somebody who looks around before joining. */
const COOKIE = 'vorale_convite';
const MONTH = 30 * 24 * 3600;

export const inviteOf = (sub: string) =>
  invites.find((invite) => invite.sub === sub) ?? invites.add({ id: randomBytes(6).toString('base64url'), sub, accepted: [] });

/** Tells whoever invited this browser that a new member came by it. */
export function creditInviter(c: Context, newcomer: Account) {
  const invite = invites.get(getCookie(c, COOKIE) ?? '');
  if (!invite) return;
  deleteCookie(c, COOKIE);
  welcome(invite, newcomer);
}

export function welcome(invite: Readonly<Invite>, newcomer: Account) {
  const { accepted } = invites.change(invite, { accepted: [...invite.accepted, newcomer.id] });
  const inviter = accounts.get(invite.sub);
  // A badge that somebody earned or paid for stays.
  if (inviter && !inviter.badge && accepted.length >= GOAL) accounts.change(inviter, { badge: 'embaixador' });
}

function bestInviters(viewer: Account) {
  const found = invites.filter(({ sub, accepted }) => accepted.length > 0 && !isBlockedPair(viewer.id, sub));
  return found
    .sort((a, b) => b.accepted.length - a.accepted.length)
    .slice(0, 3)
    .map(({ sub, accepted }) => ({ name: accounts.get(sub)?.name ?? 'Alguém', n: accepted.length }));
}

export const inviteRoutes = new Hono()
  .post('/api/invites', (c) => c.json({ link: `${settings.address}/?invite=${inviteOf(requireUser(c).id).id}` }))

  .get('/api/invites/stats', (c) => {
    const me = requireUser(c);
    const accepted = invites.find(({ sub }) => sub === me.id)?.accepted.length ?? 0;
    return c.json<ConviteStats>({ meta: GOAL, accepted, top: bestInviters(me) });
  })

  /** Whoever has an account already came without the invitation. */
  .get('/api/invites/accept', (c) => {
    const code = c.req.query('code') ?? '';
    if (!currentUser(c) && invites.get(code)) setCookie(c, COOKIE, code, { httpOnly: true, sameSite: 'Lax', path: '/', maxAge: MONTH });
    requireUser(c);
    return c.json({ ok: true });
  });
