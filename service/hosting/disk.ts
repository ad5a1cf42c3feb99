import { mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** The files of a project on the disk. Both the service and the processes of bots use these functions. */

export const MOST_FILES = 2000;

export interface ProjectEntry {
  path: string;
  dir: boolean;
  size: number;
  changed: number;
}

/** All files and folders of a project. Each folder comes before its content. */
export function entriesOf(folder: string, under = ''): ProjectEntry[] {
  const names = readdirSync(join(folder, under), { withFileTypes: true });
  const sorted = names.sort((a, b) => Number(b.isDirectory()) - Number(a.isDirectory()) || a.name.localeCompare(b.name, 'ru'));
  return sorted.flatMap((found) => {
    const path = under ? `${under}/${found.name}` : found.name;
    const { size, mtimeMs: changed } = statSync(join(folder, path));
    if (found.isDirectory()) return [{ path, dir: true, size: 0, changed }, ...entriesOf(folder, path)];
    return [{ path, dir: false, size, changed }];
  });
}

export const usageOf = (folder: string): number => entriesOf(folder).reduce((sum, { size }) => sum + size, 0);

/** Why a file of this size has no room in the project. `replaced` is the path of a file that it replaces. */
export function fullFor(folder: string, size: number, quota: number, replaced = ''): string | undefined {
  const entries = entriesOf(folder);
  const used = entries.reduce((sum, entry) => sum + (entry.path === replaced ? 0 : entry.size), 0);
  if (used + size > quota) return 'В проекте кончилось место';
  const isNew = !entries.some(({ path }) => path === replaced);
  return isNew && entries.length >= MOST_FILES ? `В проекте уже ${MOST_FILES} файлов` : undefined;
}

/** A temporary path for a file that is being written. `writer` keeps several writers apart. */
export const comingFor = (folder: string, writer: string | number): string =>
  join(dirname(folder), 'coming', `${basename(folder)}.${writer}`);

/** Writes a file under a temporary name first, so that nobody ever reads half of it. */
export function writeWhole(folder: string, path: string, content: string | Buffer): void {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  const coming = comingFor(folder, process.pid);
  try {
    writeFileSync(coming, content);
    renameSync(coming, file);
  } finally {
    rmSync(coming, { force: true });
  }
}
