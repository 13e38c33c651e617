import { AsyncLocalStorage } from 'node:async_hooks';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'libsql';
import { settings } from './settings';

/**
 * Everything the town knows, as collections of plain records. They live in memory, so a query is ordinary array
 * code; every change is also written to one SQLite file before the request that made it is answered.
 */
mkdirSync(settings.dataDir, { recursive: true });
const file = new Database(join(settings.dataDir, 'vorale.db'));
file.pragma('journal_mode = WAL');
file.exec('CREATE TABLE IF NOT EXISTS records (collection TEXT, id TEXT, record TEXT, UNIQUE (collection, id))');

const readRows = file.prepare('SELECT record FROM records WHERE collection = ? ORDER BY rowid');
// A record that changes keeps its row, and with it its place among the others.
const writeRow = file.prepare('INSERT INTO records VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET record = excluded.record');
const dropRow = file.prepare('DELETE FROM records WHERE collection = ? AND id = ?');

type Id = number | string;
type Changes = Map<Collection<never>, Set<Id>>;

const writeDown = file.transaction((changes: Changes) => {
  for (const [collection, ids] of changes) {
    for (const id of ids) {
      const record = collection.get(id as never);
      // The newest state of the record goes down, whoever changed it last.
      if (record) writeRow.run(collection.name, String(id), JSON.stringify(record));
      else dropRow.run(collection.name, String(id));
    }
  }
});

const current = new AsyncLocalStorage<Changes>();

/**
 * Runs `work` and writes down all that it changed in one go: after a crash either all of it is there or nothing.
 * Every request runs in one, so a record and the answer that promised it are kept together.
 */
export async function inOneWrite<T>(work: () => Promise<T>): Promise<T> {
  const changes: Changes = new Map();
  return current.run(changes, async () => {
    try {
      return await work();
    } finally {
      if (changes.size) writeDown(changes); // also after a failure: memory has changed, and the file must agree
    }
  });
}

export class Collection<T extends { id: Id }> {
  private readonly records = new Map<T['id'], T>();
  private last = 0;

  constructor(readonly name: string) {
    const kept = (readRows.all(name) as { record: string }[]).map(({ record }) => JSON.parse(record) as T);
    // Two requests at once may have been written down in the other order.
    for (const record of kept.sort((a, b) => Number(a.id) - Number(b.id) || 0)) this.keep(record);
  }

  get size() {
    return this.records.size;
  }

  get(id: T['id']): T | undefined {
    return this.records.get(id);
  }

  /** All records, in the order in which they came. */
  all(): T[] {
    return [...this.records.values()];
  }

  find(test: (record: T) => boolean): T | undefined {
    for (const record of this.records.values()) if (test(record)) return record;
    return undefined;
  }

  filter(test: (record: T) => boolean): T[] {
    return this.all().filter(test);
  }

  /** Adds a record; without an id it gets the next number. */
  add(record: Omit<T, 'id'> & { id?: T['id'] }): T {
    const added = { ...record, id: record.id ?? this.last + 1 } as T;
    this.keep(added);
    this.changed(added.id);
    return added;
  }

  /** Changes fields of a record that is there. */
  change(record: T, fields: Partial<Omit<T, 'id'>>): T {
    Object.assign(record, fields);
    this.changed(record.id);
    return record;
  }

  remove(id: T['id']) {
    if (this.records.delete(id)) this.changed(id);
  }

  private keep(record: T) {
    this.records.set(record.id, record);
    if (typeof record.id === 'number') this.last = Math.max(this.last, record.id);
  }

  private changed(id: Id) {
    const changes = current.getStore();
    const self = this as unknown as Collection<never>;
    if (!changes) return writeDown(new Map([[self, new Set([id])]]));
    const ids = changes.get(self) ?? new Set();
    changes.set(self, ids.add(id));
  }
}
