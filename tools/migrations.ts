import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { SchemaSql } from '../server/core/triggers';

/**
 * `npm run db:generate` makes server/migrations anew, as one, from every schema.ts in server/. It also settles a merge
 * conflict there. With `--check` it changes nothing, and fails where schema and migration differ.
 */
const FOLDER = 'server/migrations';
const FILE = '0000_tables.sql';

const schemas = readdirSync('server', { recursive: true, encoding: 'utf8' })
  .filter((file) => basename(file) === 'schema.ts')
  .map((file) => join('server', file));

// drizzle-kit takes only relative paths.
mkdirSync('dist', { recursive: true });
const fresh = mkdtempSync('dist/migrations-');
try {
  const options = ['--dialect=sqlite', '--schema=server/**/schema.ts', `--out=${fresh}`, '--name=tables'];
  const report = execFileSync(process.execPath, ['node_modules/drizzle-kit/bin.cjs', 'generate', ...options], { encoding: 'utf8' });
  if (!existsSync(`${fresh}/${FILE}`)) throw new Error(report); // it ends with 0 also when it has failed

  const exported = await Promise.all(schemas.map(async (file) => Object.values(await import(pathToFileURL(resolve(file)).href))));
  const additions = exported.flat().flatMap((value) => (value instanceof SchemaSql ? value.statements : []));
  const migration = `${[readFileSync(`${fresh}/${FILE}`, 'utf8').trim(), ...additions].join('\n--> statement-breakpoint\n')}\n`;

  if (!isCurrent(migration)) {
    if (process.argv.includes('--check')) {
      console.error(`${FOLDER} differs from the schema.ts files. Run: npm run db:generate`);
      process.exitCode = 1;
    } else {
      writeFileSync(`${fresh}/${FILE}`, migration);
      rmSync(FOLDER, { recursive: true, force: true });
      cpSync(fresh, FOLDER, { recursive: true });
      console.log(`${FOLDER} was made anew; data folders of the former one no longer open.`);
    }
  }
} finally {
  rmSync(fresh, { recursive: true });
}

function isCurrent(migration: string) {
  const read = (file: string) => (existsSync(`${FOLDER}/${file}`) ? readFileSync(`${FOLDER}/${file}`, 'utf8') : '');
  const conflicted = ['meta/_journal.json', 'meta/0000_snapshot.json'].some((file) => read(file).includes('<<<<<<<'));
  return read(FILE) === migration && !conflicted;
}
