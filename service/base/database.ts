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
  /** How the values of a column become those of a row, where they differ. */
  read: (Read | undefined)[];
}

/** What the columns of these types hold. A query's row has its values as they were written. */
const READ: Record<string, Read> = {
  JSON: (text: string) => {
    try {
      return JSON.parse(text);
    } catch {
      // A damaged value costs only itself. A list without anything in it is one still.
      return text.startsWith('[') ? [] : undefined;
    }
  },
  BOOL: (value: number) => value !== 0,
};

/** Runs a statement on a file of data in a thread of its own: everybody else would have to wait for it. */
async function aside(file: string, statement: string, values: string[] = []): Promise<void> {
  const program = `
    const { parentPort, workerData: [driver, file, statement, values] } = require('node:worker_threads');
    try {
      const db = new (require(driver).DatabaseSync)(file);
      db.prepare(statement).all(...values);
      db.close();
    } catch ({ message, errcode }) {
      // On their way out of a thread, errors lose all but their words.
      parentPort.postMessage({ message, errcode });
    }`;
  const workerData = [createRequire(import.meta.url).resolve('@photostructure/sqlite'), file, statement, values];
  const worker = new Worker(program, { eval: true, workerData });
  await new Promise<void>((done, fail) => {
    worker.once('message', ({ message, errcode }) => fail(Object.assign(new Error(message), { errcode })));
    worker.once('error', fail).once('exit', () => done());
  });
}

/** What follows a change once it is kept. */
interface Following {
  run: () => void;
  /** For a notice to others: the first who gets it. */
  reader?: number;
}

/** SQLite first writes changes into a file of their own, the log. So often (ms) a thread moves them into the data, if there are as many as this. */
const SETTLED_EVERY = 2000;
const MANY = 1000;
/** When the log has so many pages, as the thread doesn't keep up, whoever writes next moves them, and everybody waits. */
const TOO_MANY = 32_000;

/** So many rows of a table are read in one step where others are not to wait for all of them. */
const PART = 1000;

/** The names of a row's fields. They become part of the SQL, so nothing but a name passes. */
function namesOf(row: object): string[] {
  const names = Object.keys(row);
  for (const name of names) if (!/^\w+$/.test(name)) throw new Error(`No column can be called ${name}`);
  return names;
}

/** A value as the driver takes it: anything but a text, a number or nothing would end the process. */
function written(value: Value): string | number | null {
  if (value === undefined || value === null) return null;
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  // SQLite would read the text only as far as such a sign.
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
 * The service's data. Rows are plain objects without the fields that are empty. Everything is synchronous, so nothing
 * comes between the steps of one transaction.
 */
export class Database {
  private driver: DatabaseSyncInstance;
  private prepared = new Map<string, Prepared>();
  private keys = new Map<string, string[]>();
  private depth = 0;
  private waiting: Following[] = [];
  /** What was read ahead: the rows of a table by their keys, nothing for keys without one. */
  private ahead = new Map<string, Map<string, object | undefined>>();

  private settling: NodeJS.Timeout;
  private settled = 0;

  closed = false;

  /** Hears what a change costs just before it is kept, where somebody causes it. What it throws undoes the change. */
  charge?: (causer: Causer, bytes: number, readers: number[]) => void;

  /** Hears what went wrong where nobody waits for an answer. */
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

  /** A single number, 0 when there is none. */
  number(strings: TemplateStringsArray, ...values: Value[]): number {
    const query = new Sql(strings, values);
    return (this.prepare(query.text).statement.get(...query.values.map(written)) as [number | null] | undefined)?.[0] ?? 0;
  }

  /** Changes rows and gives their number. */
  run(strings: TemplateStringsArray, ...values: Value[]): number {
    const query = new Sql(strings, values);
    return this.write(query.text, query.values);
  }

  private write(text: string, values: readonly Value[]): number {
    if (!this.depth) mayChange();
    return this.prepare(text).statement.run(...values.map(written)).changes;
  }

  /** The columns by which a table finds its rows. */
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

  /** The row with a key. A table of pairs takes both: `db.get('members', chatId, userId)`. */
  get<N extends keyof Tables>(table: N, ...key: Key[]): Tables[N] | undefined {
    if (key.some((part) => part === undefined || part === null)) return undefined;
    const known = this.ahead.get(table);
    if (known?.has(String(key))) return known.get(String(key)) as Tables[N] | undefined;
    return this.row(`SELECT * FROM ${table} WHERE ${this.where(table)}`, key);
  }

  /** Reads the rows with many keys at once, so that `run`, which changes nothing, gets them one by one at no cost. */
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

  /** Puts in a new row, and gives it with its number. */
  add<N extends keyof Tables>(table: N, row: New<Tables[N]>): Tables[N] {
    return this.insert(table, row, '');
  }

  /** Puts in a row, or changes the one that has its key. */
  put<N extends keyof Tables>(table: N, row: New<Tables[N]>): Tables[N] {
    const key = this.keyOf(table);
    const others = namesOf(row).filter((name) => !key.includes(name));
    // Something must be changed for the row to be given back.
    const changes = (others.length ? others : key).map((name) => `${name} = excluded.${name}`);
    return this.insert(table, row, `ON CONFLICT (${key}) DO UPDATE SET ${changes}`);
  }

  private insert<N extends keyof Tables>(table: N, row: object, conflict: string): Tables[N] {
    const fields = row as Record<string, Value>;
    // A new row has the table's own values where it brings none.
    const names = namesOf(row).filter((name) => conflict || fields[name] !== undefined);
    const text = `INSERT INTO ${table} (${names}) VALUES (${names.map(() => '?')}) ${conflict} RETURNING *`;
    const values = names.map((name) => fields[name]);
    if (!this.depth) mayChange();
    return this.row<Tables[N]>(text, values) as Tables[N];
  }

  /** Changes some fields of a row and gives the changed copy. */
  change<N extends keyof Tables>(table: N, row: Tables[N], changes: Partial<Tables[N]>): Tables[N] {
    const names = namesOf(changes);
    if (names.length) {
      const text = `UPDATE ${table} SET ${names.map((name) => `${name} = ?`)} WHERE ${this.where(table)}`;
      const key = this.keyOf(table).map((name) => (row as unknown as Record<string, Value>)[name]);
      this.write(text, [...Object.values(changes), ...key] as Value[]);
    }
    return { ...row, ...changes };
  }

  /** Takes a row out, and with it what the tables hang on it. False when there was none. */
  delete<N extends keyof Tables>(table: N, ...key: Key[]): boolean {
    return this.write(`DELETE FROM ${table} WHERE ${this.where(table)}`, key) > 0;
  }

  /**
   * Everything that happens in here is kept, or nothing when it throws. Inside another transaction only this part is
   * undone. Nobody waits for the disk where a power cut may take back the last of it, as for when somebody was seen.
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
      // On a full disk, SQLite has ended the transaction by itself.
      if (this.driver.isTransaction) this.driver.exec(outer ? 'ROLLBACK' : 'ROLLBACK TO part; RELEASE part');
      throw error;
    } finally {
      this.depth--;
      if (outer && light) this.driver.exec('PRAGMA synchronous = FULL');
    }
    if (outer) for (const { run } of this.waiting.splice(0)) this.follow(run);
    return result;
  }

  /** The change is kept already: what is wrong with one thing that follows it keeps none of the others from happening. */
  private follow(run: () => void): void {
    try {
      byItself(run);
    } catch (error) {
      this.onFault(error);
    }
  }

  /** Does something once the present transaction is kept; never when it is undone, at once when there is none. */
  afterwards(run: () => void, reader?: number): void {
    if (this.depth) this.waiting.push({ run, reader });
    else byItself(run);
  }

  /** The bytes that hold something. */
  private size = (): number =>
    this.number`SELECT (page_count - freelist_count) * page_size FROM pragma_page_count, pragma_freelist_count, pragma_page_size`;

  /** Runs statements that make or change tables. */
  define(text: string): void {
    this.driver.exec(text);
    this.prepared.clear();
    this.keys.clear();
  }

  /** Writes a copy of everything as it is now, while the others go on. It has its name once it is whole. */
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
    // The next one waits until this one is through.
    this.settled = Number.POSITIVE_INFINITY;
    await aside(this.file, 'PRAGMA wal_checkpoint(PASSIVE)').catch(() => {});
    this.settled = changes;
  }

  /** Runs steps that make tables anew. Foreign keys are off meanwhile, or rows would be deleted with the old tables. */
  rebuild(run: () => void): void {
    this.driver.exec('PRAGMA foreign_keys = OFF');
    try {
      this.transaction(run);
    } finally {
      this.driver.exec('PRAGMA foreign_keys = ON');
    }
  }

  /**
   * The texts in all tables but one that hold a word, or are a word of at most so many signs. They are read as they were
   * at the beginning, some rows at a time: in between, others may read and write.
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
      // The driver closes a file for good only once its statements are collected. Until then, the log couldn't end.
      reader.exec('ROLLBACK');
      reader.close();
    }
  }

  close(): void {
    this.closed = true;
    clearInterval(this.settling);
    this.prepared.clear();
    // Writes everything into the one file, so that a copy of it is complete.
    this.driver.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    this.driver.close();
  }
}
