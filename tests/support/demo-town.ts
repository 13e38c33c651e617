import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { startServer } from './server';

const DAY = 24 * 3_600_000;

/** Fills the town that tests take their copies from, unless this server has filled one today. */
export default async function fillOnce() {
  mkdirSync('test-results', { recursive: true });
  // Several runs can go on at once, so only what is left from yesterday goes.
  for (const name of readdirSync('test-results')) {
    const folder = `test-results/${name}`;
    if (statSync(folder).mtimeMs < Date.now() - DAY) rmSync(folder, { recursive: true });
  }
  const sources = readdirSync('server', { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.ts'));
  const made = createHash('sha256');
  for (const name of sources) made.update(readFileSync(`server/${name}`));
  const town = `test-results/demo-town-${made.digest('hex').slice(0, 10)}`;
  process.env.DEMO_TOWN = town; // the workers hear of it this way
  if (existsSync(town)) return;

  const unfinished = `${process.env.TEST_FOLDER}/demo-town`;
  const server = await startServer({ DATA_DIR: unfinished });
  await server.stop();
  if (!existsSync(town)) renameSync(unfinished, town);
}
