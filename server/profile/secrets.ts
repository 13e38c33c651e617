import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from '../core/settings';

const IV_BYTES = 12;
const TAG_BYTES = 16;

let master: string | undefined;

/** The key that everything here is derived from: the setting, or one made in the data folder when it is first needed. */
function masterKey() {
  master ??= settings.credentialsKey || keyFromFile(join(settings.dataDir, 'credentials.key'));
  return master;
}

function keyFromFile(path: string) {
  try {
    writeFileSync(path, randomBytes(32).toString('base64url'), { flag: 'wx', mode: 0o600 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  return readFileSync(path, 'utf8');
}

const deriveKey = (purpose: string) => Buffer.from(hkdfSync('sha256', masterKey(), '', purpose, 32));

/** Enciphers a secret with AES-256-GCM. It opens only under the same `owner`, so a row's secret is worth nothing in another row. */
export function sealSecret(secret: string, owner: string) {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv('aes-256-gcm', deriveKey('credentials'), iv).setAAD(Buffer.from(owner));
  const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
  return Buffer.concat([iv, sealed, cipher.getAuthTag()]).toString('base64url');
}

/** Undefined when the key has changed since. */
export function openSecret(sealed: string, owner: string) {
  const bytes = Buffer.from(sealed, 'base64url');
  const decipher = createDecipheriv('aes-256-gcm', deriveKey('credentials'), bytes.subarray(0, IV_BYTES), { authTagLength: TAG_BYTES });
  decipher.setAAD(Buffer.from(owner)).setAuthTag(bytes.subarray(-TAG_BYTES));
  try {
    return Buffer.concat([decipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES)), decipher.final()]).toString();
  } catch {
    return undefined;
  }
}

/** A short code for something that only its owner is told, the same each time it is asked for. */
export const codeFor = (subject: string) => createHmac('sha256', deriveKey('codes')).update(subject).digest('hex').slice(0, 10);
