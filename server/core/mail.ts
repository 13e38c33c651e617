import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from './settings';
import { afterCommit } from './write';

/** Delivers a message after the commit, as a text file in the data folder's `mail/`. */
export function sendMail(to: string, subject: string, text: string) {
  const folder = join(settings.dataDir, 'mail');
  const name = `${new Date().toISOString().replaceAll(':', '.')}-${randomBytes(3).toString('hex')}.txt`;
  afterCommit(() => {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, name), `Para: ${to}\nAssunto: ${subject}\n\n${text}\n`, { mode: 0o600 });
  });
}
