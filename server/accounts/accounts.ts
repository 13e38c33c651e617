import { createHash, randomBytes } from 'node:crypto';
import type { Context } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import type { Badge, User } from '../../client/shell/records';
import { Refusal } from '../core/fields';
import { settings } from '../core/settings';
import { Collection } from '../core/store';

/** An account of the network. Its id is the `sub` that names the person everywhere. */
export interface Account {
  id: string;
  name: string;
  username: string;
  picture: string | null;
  badge: Badge | null;
  bio: string;
  city: string;
  state: string;
  email: string;
  phone: string;
  birthdate: string;
  gender: string;
  address: string;
  address_extra: string | null;
  /** Made by `hashPassword`; empty when the account has none. */
  password: string;
  created_at: number;
  blocked: boolean;
  /** What a member of staff may do; none for everybody else. */
  permissions: string[] | null;
  allowMediaDownload: boolean;
  /** The network's own account: anybody can write to it. */
  official?: boolean;
}

/** A browser and the accounts that are signed in on it. */
interface Device {
  /** Digest of the secret in the browser's cookie: who reads the store cannot sign in with it. */
  id: string;
  accounts: string[];
  current: string;
  at: number;
}

export const accounts = new Collection<Account>('accounts');

/** Whether somebody's badge lets clips be longer and stories last for two days. */
export const hasSeal = ({ badge }: Account) => badge === 'azul' || badge === 'douro';

const devices = new Collection<Device>('devices');

const COOKIE = 'vorale_sessao';
const YEAR = 365 * 24 * 3600;
/** What is kept of a secret: enough to know it again, and worth nothing to whoever reads the store. */
export const digest = (secret: string) => createHash('sha256').update(secret).digest('base64url');

/** "u_" keeps a person apart from a shop's address, which has no underscore. */
export const newSub = () => `u_${randomBytes(9).toString('hex')}`;

export function deviceOf(c: Context): Device | undefined {
  const secret = getCookie(c, COOKIE);
  return secret ? devices.get(digest(secret)) : undefined;
}

/** The account that a request speaks for, or none for a guest. */
export function currentUser(c: Context): Account | undefined {
  const account = accounts.get(deviceOf(c)?.current ?? '');
  return account?.blocked ? undefined : account;
}

/** The same where only members get an answer: a guest is asked to sign in. */
export function requireUser(c: Context): Account {
  const account = currentUser(c);
  if (!account) throw new Refusal(401, 'Entre na sua conta para continuar.');
  return account;
}

/**
 * Signs an account in on the device that asks. Those already signed in there stay connected; the cookie is a new one
 * each time, so that a secret from before the sign-in is worth nothing after it.
 */
export function openSession(c: Context, sub: string) {
  const before = deviceOf(c);
  const others = (before?.accounts ?? []).filter((other) => other !== sub);
  if (others.length >= settings.accountsPerDevice) {
    throw new Refusal(409, `Você já tem ${settings.accountsPerDevice} contas conectadas. Desconecte uma para conectar outra.`);
  }
  if (before) devices.remove(before.id);
  const secret = randomBytes(32).toString('base64url');
  devices.add({ id: digest(secret), accounts: [...others, sub], current: sub, at: Date.now() });
  writeCookie(c, secret, YEAR);
  c.set('signedIn', sub);
}

/** Makes another account of the device the one in use. */
export function switchAccount(device: Device, sub: string) {
  devices.change(device, { current: sub });
}

/** Ends one account's session on a device; says which account is in use afterwards, if any. */
export function disconnectAccount(device: Device, sub: string): string | undefined {
  const left = device.accounts.filter((other) => other !== sub);
  const next = device.current === sub ? left[0] : device.current;
  if (next) devices.change(device, { accounts: left, current: next });
  else devices.remove(device.id);
  return next;
}

/** A session ends with the cookie that opened it, also for whoever kept a copy. */
export function forgetOldDevices() {
  for (const { id } of devices.filter(({ at }) => at < Date.now() - YEAR * 1000)) devices.remove(id);
}

export const isSignedIn = (device: string, sub: string) => !!devices.get(device)?.accounts.includes(sub);

/** Ends every session of the device. */
export function closeDevice(c: Context) {
  const device = deviceOf(c);
  if (device) devices.remove(device.id);
  writeCookie(c, '', 0);
}

/** Ends an account's sessions on every device, as after a new password. */
export function closeSessionsOf(sub: string) {
  for (const device of devices.filter((one) => one.accounts.includes(sub))) disconnectAccount(device, sub);
}

function writeCookie(c: Context, secret: string, maxAge: number) {
  const secure = c.req.header('x-forwarded-proto') === 'https';
  setCookie(c, COOKIE, secret, { httpOnly: true, sameSite: 'Lax', path: '/', maxAge, secure });
}

/** The account as its own browser knows it. */
export const userOf = (account: Account): User => ({
  sub: account.id,
  name: account.name,
  username: account.username,
  picture: account.picture,
  badge: account.badge,
  city: account.city,
  email: account.email,
  phone: account.phone,
  birthdate: account.birthdate,
  gender: account.gender,
  address: account.address,
  state: account.state,
  address_extra: account.address_extra,
  painel: account.permissions && { permissoes: account.permissions },
  allowMediaDownload: account.allowMediaDownload,
  profileDone: !!(account.password || account.phone),
});
