import { appendFileSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fullFor, writeWhole } from '../disk';
import type { Start } from './talk';
import { type Edit, edited, editsFor } from './watched';

/** The project's files as the script sees them, and positions in them. */
export class Files {
  /** The changes made to each loaded file by line, to translate positions back. */
  private edits = new Map<string, Map<number, Edit[]>>();

  constructor(private project: Start) {}

  text(path: string): string {
    try {
      return readFileSync(join(this.project.folder, path), 'utf8');
    } catch {
      throw new Error(`В проекте нет файла ${path}`);
    }
  }

  write(path: string, text: string, append: boolean): void {
    if (!path.startsWith('data/')) throw new Error('Скрипт может записывать файлы только в папку data/');
    const { folder, quota } = this.project;
    const longer = append ? statSync(join(folder, path), { throwIfNoEntry: false }) : undefined;
    const full = fullFor(folder, Buffer.byteLength(text) + (longer?.size ?? 0), quota, path);
    if (full) throw new Error(full);
    if (longer) appendFileSync(join(folder, path), text);
    else writeWhole(folder, path, text);
  }

  /** The source of a file as a function that begins with `head`, and with its async functions watched. Lines stay the same. */
  programs(path: string, head: string): string[] {
    const source = this.text(path);
    const edits = editsFor(source);
    this.edits.set(path, byLines(source, [[0, 0, head], ...edits]));
    // If the changed source can't be compiled, the unchanged one gives the right error.
    return [edits, []].map((these) => `${head}${edited(source, these)}\n}`);
  }

  /** An error whose positions are those in the original source. */
  placed(error: string): string {
    return error.replace(/^( +at .{0,500}?)([^\s():][^():]{0,255}):(\d{1,9}):(\d{1,9})(\)?)$/gm, (all, start, path, line, column, end) => {
      const edits = this.edits.get(path)?.get(Number(line));
      // The engine counts columns from 0 in the first line, and from 1 in all others.
      const found = Number(column) + Number(line === '1');
      return edits ? `${start}${path}:${line}:${columnOf(edits, found)}${end}` : all;
    });
  }
}

function byLines(source: string, edits: Edit[]): Map<number, Edit[]> {
  const lines = new Map<number, Edit[]>();
  let [line, begin] = [1, 0];
  for (const [at, length, text] of edits) {
    for (let end = source.indexOf('\n', begin); end >= 0 && end < at; end = source.indexOf('\n', begin)) {
      line++;
      begin = end + 1;
    }
    lines.set(line, [...(lines.get(line) ?? []), [at - begin, length, text]]);
  }
  return lines;
}

/** The original column of a position in a changed line. */
function columnOf(edits: Edit[], column: number): number {
  let more = 0;
  for (const [at, length, text] of edits) {
    const begins = at + more + 1;
    if (column < begins) break;
    if (column < begins + text.length) return at + 1;
    more += text.length - length;
  }
  return column - more;
}
