import { appendFileSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fullFor, writeWhole } from '../disk';
import type { Start } from './talk';
import { type Edit, edited, editsFor } from './watched';

/** What a script sees of its project's files, and where in them something stands. */
export class Files {
  /** Of the files that run, what was changed in their lines, each with the place in its line. */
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

  /** The text of a file as a function that begins with `head`, in the same lines, with its own async functions watched. */
  programs(path: string, head: string): string[] {
    const source = this.text(path);
    const edits = editsFor(source);
    this.edits.set(path, byLines(source, [[0, 0, head], ...edits]));
    // Where that can't be compiled, the file as it was written tells why.
    return [edits, []].map((these) => `${head}${edited(source, these)}\n}`);
  }

  /** An error with the places in the script as its writer sees them. */
  placed(error: string): string {
    return error.replace(/^( +at .{0,500}?)([^\s():][^():]{0,255}):(\d{1,9}):(\d{1,9})(\)?)$/gm, (all, start, path, line, column, end) => {
      const edits = this.edits.get(path)?.get(Number(line));
      // In the first line the engine counts from 0, in others from 1.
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

/** Where in a line of the source something stands that the engine has found in the changed line. */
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
