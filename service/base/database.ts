import { renameSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { setImmediate as pause } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { DatabaseSync, type DatabaseSyncInstance, type StatementSyncInstance } from '@photostructure/sqlite';
import { byItself, type Causer, causer, mayChange } from './context';
import { Sql, type Value } from './sql';

/** The rows of every table by its name. An area declares its own: `interface Tables { drafts: DraftRow }`. */
// biome-ignore lint/suspicious/noEmptyInterface: the areas fill it
export interface Tables {}

type Key = string | number | null | undefined;
type New<Row> = Row extends { id: number } ? Omit<Row, 'id'> & { id?: number } : Row;
type Read = (value: never) => unknown;

interface Prepared {
  statement: StatementSyncInstance;
  columns: string[];
  /** Turns the stored value of a column into that of the row, where they differ. */
  read: (Read | undefined)[];
}

/** How the columns of these types are read. */
const READ: Record<string, Read> = {
  JSON: (text: string) => {
    try {
      return JSON.parse(text);
    } catch {
      // One damaged value must not fail the whole row. A damaged list reads as an empty one.
      return text.startsWith('[') ? [] : undefined;
    }
  },
  BOOL: (value: number) => value !== 0,
};

/** Runs a slow statement in a thread of its own, so that requests don't wait for it. */
async function aside(file: string, statement: string, values: string[] = []): Promise<void> {
  const program = `
    const { parentPort, workerData: [driver, file, statement, values] } = require('node:worker_threads');
    try {
      const db = new (require(driver).DatabaseSync)(file);
      db.prepare(statement).all(...values);
      db.close();
    } catch ({ message, errcode }) {
      // Between threads, an error keeps its message only.
      parentPort.postMessage({ message, errcode });
    }`;
  const workerData = [createRequire(import.meta.url).resolve('@photostructure/sqlite'), file, statement, values];
  const worker = new Worker(program, { eval: true, workerData });
  await new Promise<void>((done, fail) => {
    worker.once('message', ({ message, errcode }) => fail(Object.assign(new Error(message), { errcode })));
    worker.once('error', fail).once('exit', () => done());
  });
}

/** Runs after the transaction, as sending a frame. */
interface Following {
  run: () => void;
  /** For a frame: the first person who gets it. `Shares` counts notices by it. */
  reader?: number;
}

/**
 * SQLite writes changes into a log first. Every so many ms a thread moves them into the database file, after at least `MANY`
 * changes.
 */
const SETTLED_EVERY = 2000;
const MANY = 1000;
/** With so many pages in the log, the thread is too slow: the next write moves them itself, and everybody waits. */
const TOO_MANY = 32_000;

/** `texts` reads so many rows at a time, so that requests don't wait for a whole table. */
const PART = 1000;

/** Field names become part of the SQL, so anything but a plain name is refused. */
function namesOf(row: object): string[] {
  const names = Object.keys(row);
  for (const name of names) if (!/^\w+$/.test(name)) throw new Error(`No column can be called ${name}`);
  return names;
}

/** A value as the driver takes it: other types would end the process. */
function written(value: Value): string | number | null {
  if (value === undefined || value === null) return null;
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  // SQLite reads a text only up to a NUL.
  return text.includes('\0') ? text.replaceAll('\0', '') : text;
}

function rowOf<Row>({ columns, read }: Prepared, cells: unknown[]): Row {
  const row: Record<string, unknown> = {};
  for (let at = 0; at < columns.length; at++) {
    const value = cells[at];
    const change = read[at];
    if (value !== null) row[columns[at]] = change ? change(value as never) : value;
  }
  return row as Row;
}

/**
 * The service's data. Rows are plain objects without their empty fields. All calls are synchronous, so no other request runs in the
 * middle of a transaction.
 */
export class Database {
  private driver: DatabaseSyncInstance;
  private prepared = new Map<string, Prepared>();
  private keys = new Map<string, string[]>();
  private depth = 0;
  private waiting: Following[] = [];
  /** Rows that `reading` has fetched, by table and key; undefined for keys without a row. */
  private ahead = new Map<string, Map<string, object | undefined>>();

  private settling: NodeJS.Timeout;
  private settled = 0;

  closed = false;

  /** Called with the size of a change before it is kept, if somebody causes it. If it throws, the change is undone. */
  charge?: (causer: Causer, bytes: number, readers: number[]) => void;

  /** Gets errors of work that nobody waits for. */
  onFault: (error: unknown) => void = console.error;

  constructor(private file: string) {
    this.driver = new DatabaseSync(file);
    this.driver.exec(
      'PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON; PRAGMA cache_size = -32000',
    );
    this.driver.exec(`PRAGMA wal_autocheckpoint = ${TOO_MANY}`);
    this.settling = setInterval(() => void this.settle(), SETTLED_EVERY).unref();
  }

  private prepare(text: string): Prepared {
    let found = this.prepared.get(text);
    if (!found) {
      const statement = this.driver.prepare(text);
      const columns = statement.columns();
      statement.setReturnArrays(true);
      found = {
        statement,
        columns: columns.map(({ name }) => name),
        read: columns.map(({ type }) => READ[type?.toUpperCase() ?? '']),
      };
      this.prepared.set(text, found);
    }
    return found;
  }

  private row<Row>(text: string, values: readonly Value[]): Row | undefined {
    const prepared = this.prepare(text);
    const cells = prepared.statement.get(...values.map(written)) as unknown[] | undefined;
    return cells && rowOf(prepared, cells);
  }

  /** The rows that a query finds: ``db.all<DraftRow>`SELECT * FROM drafts WHERE user_id = ${me.id}` ``. */
  all<Row>(strings: TemplateStringsArray, ...values: Value[]): Row[] {
    const query = new Sql(strings, values);
    const prepared = this.prepare(query.text);
    return (prepared.statement.all(...query.values.map(written)) as unknown[][]).map((cells) => rowOf(prepared, cells));
  }

  one<Row>(strings: TemplateStringsArray, ...values: Value[]): Row | undefined {
    const query = new Sql(strings, values);
    return this.row(query.text, query.values);
  }

  /** The first column of what a query finds. */
  values<T extends string | number>(strings: TemplateStringsArray, ...values: Value[]): T[] {
    const query = new Sql(strings, values);
    return (this.prepare(query.text).statement.all(...query.values.map(written)) as [T][]).map(([value]) => value);
  }

  /** The number that a query finds, 0 when it finds none. */
  number(strings: TemplateStringsArray, ...values: Value[]): number {
    const query = new Sql(strings, values);
    return (this.prepare(query.text).statement.get(...query.values.map(written)) as [number | null] | undefined)?.[0] ?? 0;
  }

  /** Changes rows and returns how many. */
  run(strings: TemplateStringsArray, ...values: Value[]): number {
    const query = new Sql(strings, values);
    return this.write(query.text, query.values);
  }

  private write(text: string, values: readonly Value[]): number {
    if (!this.depth) mayChange();
    return this.prepare(text).statement.run(...values.map(written)).changes;
  }

  /** The columns of a table's primary key. */
  private keyOf(table: string): string[] {
    let key = this.keys.get(table);
    if (!key) this.keys.set(table, (key = this.values`SELECT name FROM pragma_table_info(${table}) WHERE pk ORDER BY pk`));
    return key;
  }

  private where(table: string): string {
    return this.keyOf(table)
      .map((name) => `${name} = ?`)
      .join(' AND ');
  }

  /** The row with this key. Tables with two key columns take both: `db.get('members', chatId, userId)`. */
  get<N extends keyof Tables>(table: N, ...key: Key[]): Tables[N] | undefined {
    if (key.some((part) => part === undefined || part === null)) return undefined;
    const known = this.ahead.get(table);
    if (known?.has(String(key))) return known.get(String(key)) as Tables[N] | undefined;
    return this.row(`SELECT * FROM ${table} WHERE ${this.where(table)}`, key);
  }

  /**
   * Fetches many rows at once, so that `db.get` finds them without a query of its own while `run` reads. `run` must change nothing.
   */
  reading<T>(keys: { [N in keyof Tables]?: Key[][] }, run: () => T): T {
    const before = this.ahead;
    const ahead = new Map(before);
    for (const [table, asked] of Object.entries(keys)) {
      const names = this.keyOf(table);
      const prepared = this.prepare(
        `SELECT ${table}.* FROM json_each(?) AS asked CROSS JOIN ${table} ON ${names.map((name, at) => `${table}.${name} = asked.value ->> ${at}`).join(' AND ')}`,
      );
      const rows = new Map<string, object | undefined>(asked.map((key) => [String(key), undefined]));
      for (const cells of prepared.statement.all(JSON.stringify(asked)) as unknown[][]) {
        const row = rowOf<Record<string, Key>>(prepared, cells);
        rows.set(String(names.map((name) => row[name])), row);
      }
      ahead.set(table, rows);
    }
    try {
      this.ahead = ahead;
      return run();
    } finally {
      this.ahead = before;
    }
  }

  /** Inserts a row and returns it with its id. */
  add<N extends keyof Tables>(table: N, row: New<Tables[N]>): Tables[N] {
    return this.insert(table, row, '');
  }

  /** Inserts a row, or changes the one with the same key. */
  put<N extends keyof Tables>(table: N, row: New<Tables[N]>): Tables[N] {
    const key = this.keyOf(table);
    const others = namesOf(row).filter((name) => !key.includes(name));
    // SQLite only returns the row if the update sets something.
    const changes = (others.length ? others : key).map((name) => `${name} = excluded.${name}`);
    return this.insert(table, row, `ON CONFLICT (${key}) DO UPDATE SET ${changes}`);
  }

  private insert<N extends keyof Tables>(table: N, row: object, conflict: string): Tables[N] {
    const fields = row as Record<string, Value>;
    // Fields that a new row leaves out get the column's default.
    const names = namesOf(row).filter((name) => conflict || fields[name] !== undefined);
    const text = `INSERT INTO ${table} (${names}) VALUES (${names.map(() => '?')}) ${conflict} RETURNING *`;
    const values = names.map((name) => fields[name]);
    if (!this.depth) mayChange();
    return this.row<Tables[N]>(text, values) as Tables[N];
  }

  /** Changes some fields of a row and returns the changed copy. */
  change<N extends keyof Tables>(table: N, row: Tables[N], changes: Partial<Tables[N]>): Tables[N] {
    const names = namesOf(changes);
    if (names.length) {
      const text = `UPDATE ${table} SET ${names.map((name) => `${name} = ?`)} WHERE ${this.where(table)}`;
      const key = this.keyOf(table).map((name) => (row as unknown as Record<string, Value>)[name]);
      this.write(text, [...Object.values(changes), ...key] as Value[]);
    }
    return { ...row, ...changes };
  }

  /** Deletes a row, and what refers to it `ON DELETE CASCADE`. False when there was none. */
  delete<N extends keyof Tables>(table: N, ...key: Key[]): boolean {
    return this.write(`DELETE FROM ${table} WHERE ${this.where(table)}`, key) > 0;
  }

  /**
   * Keeps all changes of `run`, or none if it throws. Within another transaction only the inner part is undone. `light` doesn't
   * wait for the disk: for what a power cut may take back, as when somebody was last seen.
   */
  transaction<T>(run: () => T, { light = false } = {}): T {
    const outer = this.depth === 0;
    if (outer) mayChange();
    const before = this.waiting.length;
    if (outer && light) this.driver.exec('PRAGMA synchronous = NORMAL');
    this.driver.exec(outer ? 'BEGIN' : 'SAVEPOINT part');
    this.depth++;
    let result: T;
    const charged = outer && this.charge ? causer() : undefined;
    try {
      const size = charged === undefined ? 0 : this.size();
      result = run();
      if (result instanceof Promise) throw new Error('Nothing can wait inside a transaction: await first, by routes.async');
      if (charged !== undefined) {
        const readers = this.waiting.flatMap(({ reader }) => reader ?? []);
        this.charge?.(charged, this.size() - size, readers);
      }
      this.driver.exec(outer ? 'COMMIT' : 'RELEASE part');
    } catch (error) {
      this.waiting.length = before;
      // On a full disk, SQLite has already rolled back.
      if (this.driver.isTransaction) this.driver.exec(outer ? 'ROLLBACK' : 'ROLLBACK TO part; RELEASE part');
      throw error;
    } finally {
      this.depth--;
      if (outer && light) this.driver.exec('PRAGMA synchronous = FULL');
    }
    if (outer) for (const { run } of this.waiting.splice(0)) this.follow(run);
    return result;
  }

  /** The change is already kept, so an error in one reaction must not stop the others. */
  private follow(run: () => void): void {
    try {
      byItself(run);
    } catch (error) {
      this.onFault(error);
    }
  }

  /** Runs something once the current transaction is kept, never if it is undone. Outside a transaction it runs at once. */
  afterwards(run: () => void, reader?: number): void {
    if (this.depth) this.waiting.push({ run, reader });
    else byItself(run);
  }

  /** The bytes in use, without free pages. */
  private size = (): number =>
    this.number`SELECT (page_count - freelist_count) * page_size FROM pragma_page_count, pragma_freelist_count, pragma_page_size`;

  /** Runs statements that make or change tables. */
  define(text: string): void {
    this.driver.exec(text);
    this.prepared.clear();
    this.keys.clear();
  }

  /** Copies the whole database while requests go on. The copy gets its name once it is complete. */
  async copyTo(path: string): Promise<void> {
    try {
      await aside(this.file, 'VACUUM INTO ?', [`${path}.part`]);
      renameSync(`${path}.part`, path);
    } catch (error) {
      rmSync(`${path}.part`, { force: true });
      throw error;
    }
  }

  private async settle(): Promise<void> {
    const changes = this.number`SELECT total_changes()`;
    if (changes < this.settled + MANY) return;
    // No second run starts before this one is done.
    this.settled = Number.POSITIVE_INFINITY;
    await aside(this.file, 'PRAGMA wal_checkpoint(PASSIVE)').catch(() => {});
    this.settled = changes;
  }

  /** Runs steps that rebuild tables. With foreign keys on, dropping the old table would delete the rows that refer to it. */
  rebuild(run: () => void): void {
    this.driver.exec('PRAGMA foreign_keys = OFF');
    try {
      this.transaction(run);
    } finally {
      this.driver.exec('PRAGMA foreign_keys = ON');
    }
  }

  /**
   * All texts, in all tables but one, that contain `word` or are a word of at most `longest` characters. It reads a snapshot in
   * small parts, so that requests go on in between.
   */
  async *texts(but: keyof Tables, word: string, longest: number): AsyncGenerator<string> {
    const reader = new DatabaseSync(this.file, { readOnly: true });
    const rows = (text: string, values: (string | number)[]): (string | number | null)[][] => {
      const statement = reader.prepare(text);
      statement.setReturnArrays(true);
      return statement.all(...values) as never;
    };
    try {
      reader.exec('BEGIN');
      const tables = rows(
        `SELECT tables.name, tables.wr, json_group_array(columns.name) FROM pragma_table_list AS tables, pragma_table_info(tables.name) AS columns
         WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite_%' AND tables.name <> ? AND columns.type NOT IN ('INTEGER', 'REAL', 'BOOL')
         GROUP BY tables.name`,
        [but],
      ) as [string, number, string][];
      for (const [table, hasOwnKey, names] of tables) {
        const key = hasOwnKey ? this.keyOf(table) : ['rowid'];
        const cells = (JSON.parse(names) as string[]).map(
          (name) => `CASE WHEN instr("${name}", ?1) OR length("${name}") <= ?2 AND NOT instr("${name}", ' ') THEN "${name}" END`,
        );
        let last: (string | number)[] = [];
        do {
          const after = last.length ? `WHERE (${key}) > (${key.map(() => '?')})` : '';
          const part = rows(`SELECT ${[...key, ...cells]} FROM "${table}" ${after} ORDER BY ${key} LIMIT ${PART}`, [
            word,
            longest,
            ...last,
          ]);
          for (const row of part) for (const text of row.slice(key.length)) if (text) yield String(text);
          last = part.length < PART ? [] : (part[PART - 1].slice(0, key.length) as (string | number)[]);
          await pause();
          if (this.closed) throw new Error('The service has ended');
        } while (last.length);
      }
    } finally {
      // The driver keeps the file open until its statements are collected. Until then an open transaction would keep the log from
      // being emptied.
      reader.exec('ROLLBACK');
      reader.close();
    }
  }

  close(): void {
    this.closed = true;
    clearInterval(this.settling);
    this.prepared.clear();
    // Moves the log into the database file, so that a copy of that file is complete.
    this.driver.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    this.driver.close();
  }
}
