import { AsyncLocalStorage } from 'node:async_hooks';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { settings } from './settings';

/**
 * Everything the town knows, as collections of plain records. They live in memory, so a query is ordinary array
 * code; every change is also written to one SQLite file before the request that made it is answered.
 *
 * A record changes only through its collection, and best after a request's last `await`: others see the change at once,
 * and it is taken back if the request fails.
 */
const file = openFile();

const readRows = file.prepare('SELECT id, record FROM records WHERE collection = ? ORDER BY rowid');
const readRow = file.prepare('SELECT record FROM records WHERE collection = ? AND id = ?');
// A record that changes keeps its row, and with it its place among the others.
const writeRow = file.prepare('INSERT INTO records VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET record = excluded.record');
const dropRow = file.prepare('DELETE FROM records WHERE collection = ? AND id = ?');

function openFile() {
  try {
    mkdirSync(settings.dataDir, { recursive: true, mode: 0o700 });
    const opened = new Database(join(settings.dataDir, 'vorale.db'), { timeout: 2000 });
    opened.pragma('locking_mode = EXCLUSIVE'); // two servers would write over what the other one knows
    opened.pragma('journal_mode = WAL');
    opened.exec('CREATE TABLE IF NOT EXISTS records (collection TEXT, id TEXT, record TEXT, UNIQUE (collection, id))');
    return opened;
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    const another = `PORT=${settings.port + 1} DATA_DIR=data-2 npm start`;
    console.error(
      code === 'SQLITE_BUSY'
        ? `A pasta "${settings.dataDir}" já está em uso por outra Voralê. Feche a outra, ou abra uma segunda cidade: ${another}`
        : `Não deu para abrir a pasta "${settings.dataDir}": ${message}`,
    );
    process.exit(1);
  }
}

type Id = number | string;
type Changes = Map<Collection<never>, Set<Id>>;

/** All of the changes reach the file, or none is made. */
function writeDown(changes: Changes) {
  file.exec('BEGIN');
  try {
    for (const [collection, ids] of changes) for (const id of ids) writeRecord(collection, id);
    file.exec('COMMIT');
  } catch (error) {
    if (file.inTransaction) file.exec('ROLLBACK'); // on a full disk that has happened already
    restore(changes);
    throw error;
  }
}

function writeRecord(collection: Collection<never>, id: Id) {
  // The newest state of the record goes down, whoever changed it last.
  const record = collection.get(id as never);
  if (record) writeRow.run(collection.name, String(id), JSON.stringify(record));
  // A number stays taken, or an old link would lead to something new.
  else if (typeof id === 'number') writeRow.run(collection.name, String(id), null);
  else dropRow.run(collection.name, id);
}

function restore(changes: Changes) {
  for (const [collection, ids] of changes) collection.restore(ids as Set<never>);
  changes.clear();
}

/** What the work under way has changed so far; none once it is written down. */
const current = new AsyncLocalStorage<{ changes?: Changes }>();

/**
 * Runs `work` and writes down all that it changed in one go: after a crash either all of it is there or nothing. What
 * fails, or finds the disk full, has changed nothing. Every request runs in one, so a record and the answer that promised
 * it are kept together.
 */
export async function inOneWrite<T>(work: () => T | Promise<T>): Promise<T> {
  const changes: Changes = new Map();
  const write: { changes?: Changes } = { changes };
  try {
    const result = await current.run(write, work);
    writeDown(changes);
    return result;
  } catch (error) {
    restore(changes);
    throw error;
  } finally {
    write.changes = undefined; // a timer that the work has set writes for itself
  }
}

/** Takes back all that the request under way has changed. */
export function takeBack() {
  restore(current.getStore()?.changes ?? new Map());
}

export class Collection<T extends { id: Id }> {
  private readonly records = new Map<T['id'], T>();
  /** Grows with every change. */
  version = 0;
  private last = 0;

  constructor(readonly name: string) {
    for (const { id, record } of readRows.all(name) as { id: string; record: string | null }[]) {
      if (record) this.keep(JSON.parse(record));
      else this.last = Math.max(this.last, Number(id));
    }
    this.sort(); // two requests at once may have been written down in the other order
  }

  get size() {
    return this.records.size;
  }

  get(id: T['id']): Readonly<T> | undefined {
    return this.records.get(id);
  }

  /** All records, in the order in which they came. */
  all(): Readonly<T>[] {
    return [...this.records.values()];
  }

  find(test: (record: Readonly<T>) => boolean): Readonly<T> | undefined {
    for (const record of this.records.values()) if (test(record)) return record;
    return undefined;
  }

  filter(test: (record: Readonly<T>) => boolean): Readonly<T>[] {
    return this.all().filter(test);
  }

  /** Adds a record; without an id it gets the next number. */
  add(record: Omit<T, 'id'> & { id?: T['id'] }): Readonly<T> {
    const added = { ...record, id: record.id ?? this.last + 1 } as T;
    this.keep(added);
    this.changed(added.id);
    return added;
  }

  /** Changes fields of a record that is there. */
  change(record: Readonly<T>, fields: Partial<Omit<T, 'id'>>): Readonly<T> {
    Object.assign(record, fields);
    this.changed(record.id);
    return record;
  }

  remove(id: T['id']) {
    if (this.records.delete(id)) this.changed(id);
  }

  /** Makes records again what the file says. They stay the same objects: others may be at work with them. */
  restore(ids: Iterable<T['id']>) {
    for (const id of ids) {
      const row = readRow.get(this.name, String(id)) as { record: string | null } | undefined;
      const record = this.records.get(id) ?? ({} as T);
      for (const field of Object.keys(record)) delete record[field as keyof T];
      if (row?.record) this.keep(Object.assign(record, JSON.parse(row.record)));
      else this.records.delete(id);
    }
    this.sort();
    this.version++;
  }

  private sort() {
    const records = [...this.records.values()].sort((a, b) => Number(a.id) - Number(b.id) || 0);
    this.records.clear();
    for (const record of records) this.records.set(record.id, record);
  }

  private keep(record: T) {
    this.records.set(record.id, record);
    if (typeof record.id === 'number') this.last = Math.max(this.last, record.id);
  }

  private changed(id: Id) {
    this.version++;
    const self = this as unknown as Collection<never>;
    const changes = current.getStore()?.changes;
    if (!changes) return writeDown(new Map([[self, new Set([id])]]));
    const ids = changes.get(self) ?? new Set();
    changes.set(self, ids.add(id));
  }
}

/** What is worked out from all records of a collection, and anew only when something in it has changed. */
export function workedOut<T extends { id: Id }, R>(collection: Collection<T>, work: (records: Readonly<T>[]) => R): () => R {
  let result: R;
  let version = -1;
  return () => {
    if (version !== collection.version) {
      result = work(collection.all());
      version = collection.version;
    }
    return result;
  };
}

/** Gives the records that belong to something, in the order in which they came. */
export function belongingTo<T extends { id: Id }, K>(collection: Collection<T>, ownerOf: (record: Readonly<T>) => K) {
  const sorted = workedOut(collection, (records) => {
    const found = new Map<K, Readonly<T>[]>();
    for (const record of records) {
      const owner = ownerOf(record);
      const others = found.get(owner);
      if (others) others.push(record);
      else found.set(owner, [record]);
    }
    return found;
  });
  return (owner: K): readonly Readonly<T>[] => sorted().get(owner) ?? [];
}
