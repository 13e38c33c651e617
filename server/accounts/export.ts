import { eq, or, type SQL, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import { db } from '../core/db';
import { settings } from '../core/settings';
import { mediaAddress } from '../media/media';
import { media } from '../media/schema';
import { member, requireUser } from './access';
import type { Account } from './schema';

/**
 * Tables whose rows belong to both accounts that they name: a deal, a call, a review that everybody reads. In every other
 * table a row belongs to the first account that it names. The second must not learn from it who has blocked, muted, liked
 * or reported them.
 */
export const SHARED_TABLES = ['calls', 'conversations', 'follows', 'hires', 'orders', 'profile_visits', 'seller_reviews'];

/** Copies of replies, for a day. */
const NOT_EXPORTED = ['idempotent_replies'];

/** Columns that open something to whoever reads them. */
const SECRET_COLUMN = /password|secret|digest|token|endpoint|p256dh|^auth$|client_key/;

/** One table that references another, as the database itself knows it. In the order of the table's columns. */
interface Reference {
  table: string;
  column: string;
  parent: string;
  parentColumn: string;
  /** Whether its rows are deleted with the parent's. */
  cascades: number;
}

const readReferences = () =>
  db.all<Reference>(sql`
    select t.name as "table", c.name as "column", f."table" as parent, f."to" as parentColumn, f.on_delete = 'CASCADE' as cascades
    from pragma_table_list t
    join pragma_table_info(t.name) c
    join pragma_foreign_key_list(t.name) f on f."from" = c.name
    where t.type = 'table' and t.name not in ${NOT_EXPORTED}
    order by t.name, c.cid`);

/** The condition for an account's rows of a table: those that name it, or else the parts of other rows of its own. */
function ownRows(sub: string, table: string, references: Reference[]): SQL | undefined {
  const own = references.filter((reference) => reference.table === table);
  const accountColumns = own.filter(({ parent }) => parent === 'accounts').map(({ column }) => sql`${sql.identifier(column)} = ${sub}`);
  if (accountColumns.length) return SHARED_TABLES.includes(table) ? or(...accountColumns) : accountColumns[0];
  const others = references.filter((reference) => reference.table !== table); // no reference is followed in a circle
  return or(
    ...own.flatMap(({ column, parent, parentColumn, cascades }) => {
      const parentRows = cascades && ownRows(sub, parent, others);
      return parentRows
        ? sql`${sql.identifier(column)} in (select ${sql.identifier(parentColumn)} from ${sql.identifier(parent)} where ${parentRows})`
        : [];
    }),
  );
}

const withoutSecrets = (row: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(row).filter(([name]) => !SECRET_COLUMN.test(name)));

/** Everything that is kept about a member, by table. It follows the foreign keys, so that a new table is in it by itself. */
function exportAccount({ id }: Account) {
  const references = readReferences();
  const tables = [...new Set(references.map(({ table }) => table))].flatMap((table) => {
    const condition = ownRows(id, table, references);
    const rows = condition ? db.all<Record<string, unknown>>(sql`select * from ${sql.identifier(table)} where ${condition}`) : [];
    return rows.length ? [[table, rows.map(withoutSecrets)] as const] : [];
  });
  const account = db.all<Record<string, unknown>>(sql`select * from accounts where id = ${id}`).map(withoutSecrets);
  const files = db.select({ key: media.key }).from(media).where(eq(media.owner_sub, id)).all();
  return {
    exportado_em: new Date().toISOString(),
    conta: account[0],
    arquivos: files.map(({ key }) => settings.address + mediaAddress(key)),
    ...Object.fromEntries(tables),
  };
}

export const exportRoutes = new Hono()
  .get('/api/account/export', member, (c) => {
    c.header('Cache-Control', 'no-store');
    return c.json(exportAccount(requireUser(c)));
  })

  /** The same as a file. */
  .get('/api/conta/exportar', member, (c) => {
    c.header('Cache-Control', 'no-store');
    c.header('Content-Disposition', 'attachment; filename="vorale-dados.json"');
    c.header('Content-Type', 'application/json');
    return c.body(JSON.stringify(exportAccount(requireUser(c)), null, 2));
  });
