import { del, get, keys, set } from 'idb-keyval';
import { openStore } from '../device/database';
import { ls } from '../ls';
import { state } from '../state';
import { keysWithFiles } from './waitingtexts';

/** Copying a film takes long on a phone, so the store has a minute to answer. */
const store = openStore('quorvex-files', 60_000);

/** The most bytes of one message that the device keeps. More would fill a phone without its owner knowing. */
const MOST = 256 * 1024 * 1024;

/** Files for which the device has no room. They last as long as the page. */
const here = new Map<string, object>();

/** Keeps the files of a message until it is sent, also after a reload. Returns false when there was no room. */
export async function holdFiles(key: string, held: object, size = 0): Promise<boolean> {
  here.set(key, held);
  if (size > MOST) return false;
  try {
    await set(key, held, store);
    here.delete(key);
    return true;
  } catch {
    return false;
  }
}

export const heldFiles = <T>(key: string): Promise<T | undefined> =>
  here.has(key) ? Promise.resolve(here.get(key) as T) : get<T>(key, store).catch(() => undefined);

/** Keys of files attached to drafts, by account and name. */
const BEGUN = 'begun_';
const begunAs = (name: string): string => `${BEGUN}${state.me?.id}_${name}`;

/** Keeps the files attached to a draft, in place of earlier ones. Returns false when there was no room. */
export async function holdBegun(name: string, attached: readonly object[], size: number): Promise<boolean> {
  const key = begunAs(name);
  if (attached.length) {
    ls.set(key, true);
    return holdFiles(key, attached, size);
  }
  if (ls.get(key)) {
    ls.del(key);
    void sweepFiles();
  }
  return true;
}

/** The names of drafts with files that begin with `start`. */
export const begunNames = (start: string): string[] => ls.keys(begunAs(start)).map((key) => key.slice(begunAs('').length));

export async function heldBegun<T>(name: string): Promise<T[]> {
  const key = begunAs(name);
  return (ls.get(key) ? await heldFiles<T[]>(key) : undefined) ?? [];
}

/** Deletes the files of messages that were sent or given up. It may run at any time, since a message is written down before its files. */
export async function sweepFiles(): Promise<void> {
  const sweep = (held: Iterable<string>) => {
    const wanted = new Set([...keysWithFiles(), ...ls.keys(BEGUN)]);
    return [...held].filter((key) => !wanted.has(key));
  };
  for (const key of sweep(here.keys())) here.delete(key);
  try {
    await Promise.all(sweep(await keys<string>(store)).map((key) => del(key, store)));
  } catch {}
}
