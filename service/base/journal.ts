import { closeSync, existsSync, openSync, readSync } from 'node:fs';
import { StringDecoder } from 'node:string_decoder';
import type { Database } from './database';

type Row = { id: number | string };

/**
 * The data file of the first version: each line lists changed rows, or the keys of deleted ones. It is read once and never changed.
 */
export class Journal {
  private tables = new Map<string, Map<Row['id'], Row>>();

  constructor(path: string) {
    for (const line of linesOf(path)) {
      try {
        for (const [table, row] of JSON.parse(line) as [string, Row | Row['id']][]) this.change(table, row);
      } catch {
        // One damaged line must not lose the others.
      }
    }
  }

  private change(name: string, row: Row | Row['id']): void {
    let table = this.tables.get(name);
    if (!table) this.tables.set(name, (table = new Map()));
    if (typeof row === 'object') table.set(row.id, row);
    else table.delete(row);
  }

  rows<T>(table: string): T[] {
    return [...(this.tables.get(table)?.values() ?? [])] as T[];
  }

  /** Goes on counting ids where the journal ended: those of deleted rows must not come back. */
  keepCounting(db: Database, table: string): void {
    const last = (this.tables.get('counters')?.get(table) as { last?: number } | undefined)?.last ?? 0;
    db.run`DELETE FROM sqlite_sequence WHERE name = ${table}`;
    db.run`INSERT INTO sqlite_sequence (name, seq) VALUES (${table}, ${last})`;
  }
}

/** Text after the last line break was cut off when the service was killed, and is skipped. */
function* linesOf(path: string): Generator<string> {
  const file = openSync(path, 'r');
  const decoder = new StringDecoder();
  const part = Buffer.alloc(1 << 20);
  let rest = '';
  try {
    for (let size = readSync(file, part); size; size = readSync(file, part)) {
      const lines = (rest + decoder.write(part.subarray(0, size))).split('\n');
      rest = lines.pop() as string;
      yield* lines;
    }
  } finally {
    closeSync(file);
  }
}

export const findJournal = (path: string): Journal | undefined => (existsSync(path) ? new Journal(path) : undefined);
