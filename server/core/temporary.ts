import { randomBytes } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import './db'; // only the one server that has the data folder may empty this one
import { settings } from './settings';

/** Beside the data, because many systems keep /tmp in memory. What a killed server left here goes at the next start. */
const folder = join(settings.dataDir, 'tmp');
rmSync(folder, { recursive: true, force: true });
mkdirSync(folder);

/** A path that nothing uses yet. Whoever writes there deletes it. */
export const temporaryPath = () => join(folder, randomBytes(12).toString('hex'));
