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
  if (question === 'routes') return [...(await import('../../server/app')).routeTable];
  if (question === 'people') return select<{ id: string }>('SELECT id FROM accounts LIMIT 100').map(({ id }) => id);
  const tables = select<{ name: string }>(
    "SELECT name FROM pragma_table_list WHERE type = 'table' AND name NOT GLOB 'sqlite_*' AND name <> 'push_minutes'",
  );
  const newest = tables.map(({ name }) => `SELECT '${name}' AS name, max(rowid) AS amount FROM "${name}"`);
  const amounts = newest.flatMap((query) => select<{ name: string; amount: number | null }>(query));
  const mails = `${process.env.DATA_DIR}/mail`;
  return {
    ...Object.fromEntries(amounts.map(({ name, amount }) => [name, amount ?? 0])),
    mails: existsSync(mails) ? readdirSync(mails).length : 0,
  };
}

process.on('message', async (question: keyof Answers) => process.send?.(await answer(question)));
process.on('disconnect', () => process.exit());
