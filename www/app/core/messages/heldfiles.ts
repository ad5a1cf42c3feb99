import { del, get, keys, set } from 'idb-keyval';
import { openStore } from '../device/database';
import { ls } from '../ls';
import { state } from '../state';
import { keysWithFiles } from './waitingtexts';

/** The store may take a minute: copying a film is slow on a phone. */
const store = openStore('quorvex-files', 60_000);

/** Larger messages aren't kept on the device: they would fill a phone without its owner knowing. In bytes. */
const MOST = 256 * 1024 * 1024;

/** Files for which the device has no room. They are here as long as the page. */
const here = new Map<string, object>();

/** Keeps what a message brings along until it is sent, however often the page ends. Answers whether there was room. */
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

/** Whose files lie here before they are to go out, by the account and a name. */
const BEGUN = 'begun_';
const begunAs = (name: string): string => `${BEGUN}${state.me?.id}_${name}`;

/** Keeps what is attached to something half-written, in place of what was attached before. Answers whether there was room. */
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

/** The names under which something is attached that begin so. */
export const begunNames = (start: string): string[] => ls.keys(begunAs(start)).map((key) => key.slice(begunAs('').length));

export async function heldBegun<T>(name: string): Promise<T[]> {
  const key = begunAs(name);
  return (ls.get(key) ? await heldFiles<T[]>(key) : undefined) ?? [];
}

/** Forgets the files of the messages that have gone out, or won't. A message is written down before its files are. */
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
