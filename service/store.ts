import { createReadStream, existsSync } from 'node:fs';
import { type FileHandle, mkdir, open, rename } from 'node:fs/promises';
import { join } from 'node:path';

/** What a table holds: plain data with a key. Rows are never changed in place, but replaced. */
export interface Row {
  id: number | string;
}

type Watcher<T> = (now: T | undefined, before: T | undefined) => void;

/** Rows by their key, in memory. Every change goes to the journal. */
export class Table<T extends Row> {
  private rows = new Map<T['id'], T>();
  private watchers: Watcher<T>[] = [];

  constructor(
    readonly name: string,
    private changed: (table: Table<T>, id: T['id']) => void,
  ) {}

  get = (id: T['id'] | null | undefined): T | undefined => (id == null ? undefined : this.rows.get(id));
  values = (): IterableIterator<T> => this.rows.values();
  get size(): number {
    return this.rows.size;
  }

  put(row: T): T {
    this.load(row);
    this.changed(this, row.id);
    return row;
  }

  /** Puts a changed copy in the place of a row. */
  change = (row: T, changes: Partial<T>): T => this.put({ ...row, ...changes });

  delete(id: T['id']): void {
    if (this.unload(id)) this.changed(this, id);
  }

  /** Keeps an index in step: it learns of every row, those read from the disk included. */
  watch(watcher: Watcher<T>): void {
    this.watchers.push(watcher);
  }

  /** `load` and `unload` are for what the journal tells: it need not be told again. */
  load(row: T): void {
    const before = this.rows.get(row.id);
    this.rows.set(row.id, row);
    for (const watcher of this.watchers) watcher(row, before);
  }

  unload(id: T['id']): boolean {
    const before = this.rows.get(id);
    if (!before) return false;
    this.rows.delete(id);
    for (const watcher of this.watchers) watcher(undefined, before);
    return true;
  }
}

/** One change as the journal holds it: a row, or the key of a row that is gone. */
type Change = [table: string, row: Row | Row['id']];

/**
 * Tables in memory with a journal on the disk. A line of the journal is everything that changed between two writes, so a
 * kill in the middle of a write loses changes that nobody was told of, and never half of one.
 */
export class Store {
  private tables = new Map<string, Table<Row>>();
  private changed = new Map<string, [Table<Row>, Row['id']]>();
  private waiting: { resolve: () => void; reject: (error: unknown) => void }[] = [];
  private running = false;
  private ended = false;
  private file!: FileHandle;
  /** Where the next line begins: a write that failed is overwritten by the next one. */
  private end = 0;
  private unwritten = '';

  constructor(private folder: string) {}

  table<T extends Row>(name: string): Table<T> {
    const table = new Table<T>(name, (from, id) => {
      this.changed.set(`${name} ${id}`, [from as unknown as Table<Row>, id]);
      this.start();
    });
    this.tables.set(name, table as unknown as Table<Row>);
    return table;
  }

  private counters = this.table<{ id: string; last: number }>('counters');

  /** The next number of a sequence. It never comes back, even when the row that had it is deleted. */
  next(name: string): number {
    const last = (this.counters.get(name)?.last ?? 0) + 1;
    this.counters.put({ id: name, last });
    return last;
  }

  /** Reads the journal into the tables, which must exist by now, and makes it short again when most of it is out of date. */
  async open(): Promise<void> {
    await mkdir(this.folder, { recursive: true });
    const path = join(this.folder, 'journal');
    const { lines, whole } = existsSync(path) ? await this.read(path) : { lines: 0, whole: false };
    let rows = 0;
    for (const table of this.tables.values()) rows += table.size;
    if (!whole || lines > 2 * rows + 1000) await this.rewrite(path);
    this.file = await open(path, 'r+');
    this.end = (await this.file.stat()).size;
  }

  private async read(path: string): Promise<{ lines: number; whole: boolean }> {
    let lines = 0;
    let whole = true;
    let rest = '';
    for await (const chunk of createReadStream(path, { encoding: 'utf8', highWaterMark: 1 << 20 })) {
      const parts = (rest + chunk).split('\n');
      rest = parts.pop() as string;
      for (const line of parts) {
        lines++;
        try {
          for (const [name, row] of JSON.parse(line) as Change[]) {
            if (typeof row === 'object') this.tables.get(name)?.load(row);
            else this.tables.get(name)?.unload(row);
          }
        } catch {
          whole = false;
        }
      }
    }
    // What stands after the last line break was being written when the service was killed.
    return { lines, whole: whole && !rest };
  }

  private async rewrite(path: string): Promise<void> {
    const fresh = await open(`${path}.new`, 'w');
    let text = '';
    for (const table of this.tables.values()) {
      for (const row of table.values()) {
        text += `${JSON.stringify([[table.name, row]])}\n`;
        if (text.length > 1 << 20) {
          await fresh.write(text);
          text = '';
        }
      }
    }
    await fresh.write(text);
    await fresh.sync();
    await fresh.close();
    await rename(`${path}.new`, path);
    await syncFolder(this.folder);
  }

  /** Resolves once every change made so far is on the disk. */
  settled(): Promise<void> {
    if (!this.running && !this.unwritten) return Promise.resolve();
    return new Promise((resolve, reject) => {
      this.waiting.push({ resolve, reject });
      this.start();
    });
  }

  private start(): void {
    if (this.running || this.ended) return;
    this.running = true;
    // Whoever made this change may be in the middle of others that belong to it.
    queueMicrotask(() => void this.write());
  }

  private async write(): Promise<void> {
    while (this.changed.size || this.waiting.length) {
      const waiting = this.waiting;
      this.waiting = [];
      if (this.changed.size) {
        const changes = [...this.changed.values()].map(([table, id]): Change => [table.name, table.get(id) ?? id]);
        this.changed.clear();
        this.unwritten += `${JSON.stringify(changes)}\n`;
      }
      try {
        if (this.unwritten) {
          const bytes = Buffer.from(this.unwritten);
          for (let at = 0; at < bytes.length; ) at += (await this.file.write(bytes, at, bytes.length - at, this.end + at)).bytesWritten;
          await this.file.datasync();
          this.end += bytes.length;
          this.unwritten = '';
        }
        for (const { resolve } of waiting) resolve();
      } catch (error) {
        for (const { reject } of waiting) reject(error);
      }
    }
    this.running = false;
  }

  async close(): Promise<void> {
    await this.settled();
    this.ended = true;
    await this.file.close();
  }
}

/** Makes new names in a folder outlast a power cut. */
export async function syncFolder(folder: string): Promise<void> {
  // Some systems don't open folders; there a rename is safe without it.
  const handle = await open(folder).catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}
