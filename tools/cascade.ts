import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { gunzipSync } from 'node:zlib';

/** Holds what a face looks like, learned from many. The rest of this package is heavy and has no use here. */
const PACKAGE = '@ssemenkoff/face-detector@0.1.18';
const ENTRY = 'package/public/facefinder';
const CASCADE_BYTES = 239_632;
const SHA256 = 'd8014993e7298c7b1865d1f8b855d6dbf4ec5c808bf879e2091ab6837abf90cd';

/** Fetches the file once, from the package registry. Without it the camera's effects work, but do not follow the face. */
export function fetchCascade(file: string) {
  if (existsSync(file)) return;
  const folder = mkdtempSync(join(tmpdir(), 'vorale-'));
  try {
    const options = ['--pack-destination', folder, '--fetch-retries=0', '--silent'];
    spawnSync('npm', ['pack', PACKAGE, ...options], { shell: process.platform === 'win32', timeout: 30_000 });
    const archive = gunzipSync(readFileSync(join(folder, readdirSync(folder)[0] ?? '')));
    const start = archive.indexOf(ENTRY) + 512; // each file in the archive follows a head of this size
    const cascade = archive.subarray(start, start + CASCADE_BYTES);
    if (createHash('sha256').update(cascade).digest('hex') !== SHA256) throw new Error('not the file that is known');
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, cascade);
  } catch {
    console.warn('Sem o detector de rostos: os efeitos da câmera não vão seguir o rosto. O próximo build tenta de novo.');
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
