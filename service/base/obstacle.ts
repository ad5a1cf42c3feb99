import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isFull } from './full';

/** Why the service can't start, in words for whoever runs it: which setting or file, and what to do. */
export class Obstacle extends Error {}

/** The newest backup, as a path for RESTORE. */
function lastCopy(folder: string): string {
  try {
    const copies = readdirSync(join(folder, 'backups')).filter((name) => name.endsWith('.sealed'));
    const last = copies.sort().at(-1);
    if (last) return join(folder, 'backups', last);
  } catch {}
  return '<a sealed copy>';
}

interface Place {
  folder: string;
  port: number;
  host: string;
}

/** SQLite's codes for a damaged file, and for one that it can't open or write. */
const DAMAGED = [11, 26];
const CLOSED = [8, 14, 23];

/** Turns an error of the start into an `Obstacle`. Errors that are the program's own fault stay as they are. */
export function obstacleOf(error: unknown, { folder, port, host }: Place): unknown {
  const { code = '', syscall, errcode = 0 } = error as { code?: string; syscall?: string; errcode?: number };
  if (isFull(error)) return new Obstacle(`The disk of ${folder} is full: make room there and start again`);
  if (syscall === 'listen' || syscall === 'getaddrinfo') {
    if (code === 'EADDRINUSE') return new Obstacle(`PORT=${port} is taken by another program. PORT=0 takes a free port`);
    if (code === 'EACCES') return new Obstacle(`PORT=${port} is only for the administrator of this machine. Take one above 1023`);
    return new Obstacle(`HOST=${host} is no address of this machine. Without HOST, the service listens to this machine alone`);
  }
  if (DAMAGED.includes(errcode & 0xff))
    return new Obstacle(
      `${join(folder, 'vantiro.db')} is damaged: move it elsewhere, with any vantiro.db-… beside it, and start once with RESTORE=${lastCopy(folder)}`,
    );
  // On a read-only disk, `mkdir` fails with ENOENT.
  const shut = ['EACCES', 'EPERM', 'EROFS', 'ENOTDIR', 'EEXIST', 'EISDIR'].includes(code) || (code === 'ENOENT' && syscall === 'mkdir');
  if (shut || CLOSED.includes(errcode & 0xff))
    return new Obstacle(
      `${folder} can't be written: give the folder and its files to the user who starts the service, or name another one in DATA`,
    );
  return error;
}
