import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from './settings';

/** Delivers a message. The post office of this machine is a folder: each message is a text file that a person can open. */
export function sendMail(to: string, subject: string, text: string) {
  const folder = join(settings.dataDir, 'mail');
  mkdirSync(folder, { recursive: true });
  const name = `${new Date().toISOString().replaceAll(':', '.')}-${randomBytes(3).toString('hex')}.txt`;
  writeFileSync(join(folder, name), `Para: ${to}\nAssunto: ${subject}\n\n${text}\n`, { mode: 0o600 });
}
