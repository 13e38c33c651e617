import { existsSync, readdirSync } from 'node:fs';
import type { Access } from '../../server/accounts/access';

/** Loaded into the server that is measured: answers with its routes, with some people, or with how much there is of everything. */
export interface Answers {
  routes: [route: string, access: Access][];
  people: string[];
  /** By table, the number of the newest row, because a push, too, goes out with one; and all mails. */
  amounts: Record<string, number>;
}

// Not at once: the server reads its settings first.
async function answer(question: keyof Answers): Promise<Answers[keyof Answers]> {
  const { connection } = await import('../../server/core/db');
  const select = <Row>(query: string) => connection.prepare(query).all() as Row[];
  if (question === 'routes') {
    // At its start the server makes the numbers of new rows jump ahead, and here that would look like as many rows.
    connection.exec('UPDATE sqlite_sequence SET seq = 0');
    return [...(await import('../../server/app')).routeTable];
  }
  if (question === 'people') return select<{ id: string }>('SELECT id FROM accounts LIMIT 100').map(({ id }) => id);
  const tables = select<{ name: string }>(
    "SELECT name FROM pragma_table_list WHERE type = 'table' AND name NOT GLOB 'sqlite_*' AND name <> 'push_minutes'",
  );
  // The first row after a start has a number far beyond the last one, which this table knows.
  const numbered = (name: string) => `(SELECT seq FROM sqlite_sequence WHERE name = '${name}')`;
  const newest = tables.map(
    ({ name }) => `SELECT '${name}' AS name, max(coalesce(${numbered(name)}, 0), coalesce(max(rowid), 0)) AS amount FROM "${name}"`,
  );
  const amounts = newest.flatMap((query) => select<{ name: string; amount: number | null }>(query));
  const mails = `${process.env.DATA_DIR}/mail`;
  return {
    ...Object.fromEntries(amounts.map(({ name, amount }) => [name, amount ?? 0])),
    mails: existsSync(mails) ? readdirSync(mails).length : 0,
  };
}

process.on('message', async (question: keyof Answers) => process.send?.(await answer(question)));
process.on('disconnect', () => process.exit());
