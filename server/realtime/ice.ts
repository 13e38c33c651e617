import { createHmac } from 'node:crypto';
import { settings } from '../core/settings';

/**
 * The servers that help two browsers to find each other. A relay's password is good for a few hours: guests read it, too.
 * It is made the way coturn checks it with `use-auth-secret`.
 */
export function iceServers() {
  const { stunServer, turnServer, turnSecret } = settings;
  const stun = { urls: stunServer };
  if (!turnServer) return [stun];
  const username = String(Math.floor(Date.now() / 1000) + 6 * 3600);
  const credential = createHmac('sha1', turnSecret).update(username).digest('base64');
  return [stun, { urls: turnServer, username, credential }];
}
