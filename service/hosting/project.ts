import { createHash } from 'node:crypto';
import { appendFileSync, cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { FileAnswer, ProjectFile } from '#common/records/studio';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { comingFor, entriesOf, fullFor, MOST_FILES, type ProjectEntry, usageOf, writeWhole } from './disk';
import { dirOf, isLong, tidyPath, under } from './paths';

export const folderOf = ({ folder }: Pick<Service, 'folder'>, bot: number): string => join(folder, 'botprojects', String(bot));

/** A file on the disk that is to be moved into the project. */
export interface Lying {
  file: string;
  size: number;
}
type Content = string | Buffer | Lying;

/** The longest text that can be edited. */
const LONGEST_TEXT = 4 << 20;

const lies = (content: Content): content is Lying => typeof content === 'object' && 'file' in content;
const sizeOf = (content: Content): number => (lies(content) ? content.size : Buffer.byteLength(content));

/** The version of a file's content: a hash. */
const versionOf = (content: string | Buffer): string => createHash('sha256').update(content).digest('base64url');

/** The files of a project, as its owner works with them. Paths are typed, and relative to a folder. */
export class Project {
  constructor(
    readonly folder: string,
    private quota: number,
  ) {
    for (const needed of [folder, dirname(comingFor(folder, ''))]) mkdirSync(needed, { recursive: true });
  }

  /** Checks a typed path. That of the root is empty. */
  path(typed: unknown, from = ''): string {
    const path = tidyPath(typed, from);
    if (path !== undefined) return path;
    if (isLong(String(typed))) refuse(400, 'Имя слишком длинное: русских букв помещается 127, латинских — 255');
    return refuse(400, `Такого пути в проекте быть не может: ${typed}`);
  }

  private named(typed: unknown, from?: string): string {
    return this.path(typed, from) || refuse(400, 'Напишите имя файла или папки');
  }

  at = (path: string): string => join(this.folder, path);
  isFolder = (path: string): boolean => this.has(path) && statSync(this.at(path)).isDirectory();
  has = (path: string): boolean => existsSync(this.at(path));

  entries = (path = ''): ProjectEntry[] => entriesOf(this.folder, path);
  files = (): ProjectFile[] => this.entries().map(({ path, dir }) => ({ path, dir }));
  usage = (): number => usageOf(this.folder);

  /** The path of an existing file. */
  file(typed: unknown, from?: string): string {
    const path = this.named(typed, from);
    if (!this.has(path)) refuse(404, `Файла ${path} нет`);
    return this.isFolder(path) ? refuse(400, `${path} — это папка`) : path;
  }

  /** Reads a text file. Of others, returns only the size. */
  read(typed: unknown, from?: string): FileAnswer {
    const path = this.file(typed, from);
    const { size } = statSync(this.at(path));
    if (size > LONGEST_TEXT) return { binary: true, size };
    const bytes = readFileSync(this.at(path));
    if (bytes.includes(0)) return { binary: true, size };
    try {
      return { text: new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes), version: versionOf(bytes) };
    } catch {
      return { binary: true, size };
    }
  }

  /** Saves a text that was edited from the given version, and returns the new version. */
  save(typed: unknown, text: string, version: unknown): string {
    const path = this.named(typed);
    const next = versionOf(text);
    const there = typeof version === 'string' && this.has(path) && !this.isFolder(path) ? this.read(path).version : version;
    if (there !== version && there !== next) refuse(409, `${path} уже изменили`);
    this.write(path, text);
    return next;
  }

  write(typed: unknown, content: Content, from?: string): string {
    this.roomFor(typed, sizeOf(content), from);
    const path = this.named(typed, from);
    this.needFolder(dirOf(path));
    this.put(path, content);
    return path;
  }

  /** Adds text to the end of a file, which is created if necessary. */
  append(typed: unknown, text: string, from?: string): void {
    const path = this.named(typed, from);
    if (!this.has(path)) return void this.write(typed, text, from);
    this.roomFor(typed, statSync(this.at(path)).size + Buffer.byteLength(text), from);
    appendFileSync(this.at(path), text);
  }

  /** Refuses a file of this size, or returns the largest possible one for this path. */
  roomFor(typed: unknown, size: number, from?: string): number {
    const path = this.named(typed, from);
    if (this.isFolder(path)) refuse(400, `${path} — это папка`);
    this.needRoom(size, path);
    return this.quota;
  }

  private put(path: string, content: Content): void {
    if (!lies(content)) return writeWhole(this.folder, path, content);
    this.needFolder(dirOf(path));
    renameSync(content.file, this.at(path));
  }

  private needRoom(size: number, replaced?: string): void {
    const full = fullFor(this.folder, size, this.quota, replaced);
    if (full) refuse(413, full);
  }

  /** Creates a folder with all those above it. */
  private needFolder(path: string): void {
    for (let above = path; above; above = dirOf(above)) if (this.has(above) && !this.isFolder(above)) refuse(400, `${above} — это файл`);
    mkdirSync(this.at(path), { recursive: true });
  }

  makeFolder(typed: unknown, from?: string): void {
    const path = this.named(typed, from);
    if (this.has(path)) refuse(400, `${path} уже есть`);
    this.needRoom(0);
    this.needFolder(path);
  }

  /** The old and the new path of a move or copy. If the target is a folder, the name stays. */
  private ends(source: unknown, target: unknown, from?: string): [string, string] {
    const old = this.named(source, from);
    if (!this.has(old)) refuse(404, `${old}: такого нет`);
    let next = this.path(target, from);
    if (this.isFolder(next) && next !== old) next = `${next}/${old.split('/').at(-1)}`.replace(/^\//, '');
    if (next !== old && under(next, old)) refuse(400, 'Папку нельзя положить в неё саму');
    if (next !== old && this.has(next)) refuse(400, `${next} уже есть`);
    this.path(next);
    this.needFolder(dirOf(next));
    return [old, next];
  }

  move(source: unknown, target: unknown, from?: string): { old: string; next: string } {
    const [old, next] = this.ends(source, target, from);
    renameSync(this.at(old), this.at(next));
    return { old, next };
  }

  copy(source: unknown, target: unknown, from?: string): void {
    const [old, next] = this.ends(source, target, from);
    if (next === old) refuse(400, `${next} уже есть`);
    this.needRoom(this.isFolder(old) ? usageOf(this.at(old)) : statSync(this.at(old)).size);
    cpSync(this.at(old), this.at(next), { recursive: true });
  }

  remove(typed: unknown, from?: string): string {
    const path = this.named(typed, from);
    if (!this.has(path)) refuse(404, `${path}: такого нет`);
    rmSync(this.at(path), { recursive: true });
    return path;
  }

  /** Adds files, all or none. With `replace`, all others are deleted. */
  takeIn(files: Map<string, Buffer | Lying>, replace = false): void {
    const paths = [...files.keys()];
    const size = [...files.values()].reduce((sum, content) => sum + sizeOf(content), 0);
    const staying = replace ? [] : this.entries().filter(({ path }) => !files.has(path));
    if (staying.reduce((sum, entry) => sum + entry.size, size) > this.quota) refuse(413, 'В проекте не хватит места');
    if (staying.length + files.size > MOST_FILES) refuse(413, `В проекте не может быть больше ${MOST_FILES} файлов`);
    const folders = new Set(staying.filter(({ dir }) => dir).map(({ path }) => path));
    const others = new Set(staying.filter(({ dir }) => !dir).map(({ path }) => path));
    for (const path of paths) {
      for (let above = dirOf(path); above; above = dirOf(above))
        if (others.has(above) || files.has(above)) refuse(400, `${above} — это файл`);
      if (folders.has(path)) refuse(400, `${path} — это папка`);
    }
    if (replace)
      for (const { path } of this.entries().filter(({ path }) => !path.includes('/'))) rmSync(this.at(path), { recursive: true });
    for (const [path, content] of files) this.put(path, content);
  }
}
