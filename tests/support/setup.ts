import { createHash, randomInt } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { build } from 'esbuild';
import { DAY_MS, HOUR_MS } from '../../common/time';
import { HOSTILE, poisonDatabase } from './hostile';
import { startServer } from './server';

const RESULTS = 'test-results';
/** The demo town's stories and events are dated from the moment it was filled. */
const TOWN_LIFETIME_MS = 4 * HOUR_MS;

/** Runs once before all tests. The workers learn what it made from environment variables. */
export default async function setUp() {
  process.env.PASSWORD_COST ??= '10'; // each sign-up of a test would take a second
  process.env.SEED ??= String(randomInt(1e9));
  console.log(`SEED=${process.env.SEED}`);
  removeOldResults();
  process.env.SERVER_BUNDLE = `${process.env.TEST_FOLDER}/server.mjs`;
  await bundle('server/main.ts', process.env.SERVER_BUNDLE);
  process.env.TOWNS = await fillTowns();
}

/** Several runs can go on at once, so only what is left from yesterday goes. */
function removeOldResults() {
  mkdirSync(RESULTS, { recursive: true });
  for (const name of readdirSync(RESULTS)) {
    const folder = `${RESULTS}/${name}`;
    if (statSync(folder).mtimeMs < Date.now() - DAY_MS) rmSync(folder, { recursive: true });
  }
}

/** One file starts in half the time of hundreds that are compiled on the way. Packages with binaries, that read the names of classes, or that strict code refuses stay outside. */
const bundle = (entry: string, outfile: string) =>
  build({
    entryPoints: [entry],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    external: ['sharp', 'better-sqlite3', '@ffmpeg-installer/ffmpeg', 'grammy', 'picojs', 'tesseract.js'],
    banner: { js: `import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);` },
  });

/** The folder with the `demo` and the `hostile` town that tests copy. It is kept until something that it is made from changes. */
async function fillTowns() {
  const demoCode = `${process.env.TEST_FOLDER}/demo.mjs`;
  await bundle('server/demo/index.ts', demoCode);
  const migrations = readdirSync('server', { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.sql'));
  const key = createHash('sha256').update(`${HOSTILE} ${Math.floor(Date.now() / TOWN_LIFETIME_MS)}`); // pictures are taken without the marker
  for (const file of [demoCode, 'tests/support/hostile.ts', ...migrations.map((name) => `server/${name}`)]) key.update(readFileSync(file));
  const towns = `${RESULTS}/towns-${key.digest('hex').slice(0, 10)}`;
  if (existsSync(towns)) return towns;

  const unfinished = `${process.env.TEST_FOLDER}/towns`;
  await (await startServer({ DATA_DIR: `${unfinished}/demo` })).stop();
  cpSync(`${unfinished}/demo`, `${unfinished}/hostile`, { recursive: true });
  poisonDatabase(`${unfinished}/hostile/vorale.db`);
  if (!existsSync(towns)) renameSync(unfinished, towns);
  return towns;
}
