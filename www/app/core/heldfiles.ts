import { del, get, keys, set } from 'idb-keyval';
import { openStore } from './database';
import { keysWithFiles } from './waitingtexts';

/** A phone takes its time to copy a film. */
const store = openStore('quorvex-files', 60_000);

/** More than this in one message would fill a phone unseen. */
const MOST = 256 * 1024 * 1024;

/** Keeps what a message brings along until it is sent, however often the page ends. Answers whether there was room. */
export async function holdFiles(key: string, held: object, size = 0): Promise<boolean> {
  if (size > MOST) return false;
  return set(key, held, store).then(
    () => true,
    () => false,
  );
}

export const heldFiles = <T>(key: string): Promise<T | undefined> => get<T>(key, store).catch(() => undefined);

/** Forgets the files of the messages that have gone out, or won't. A message is written down before its files are. */
export async function sweepFiles(): Promise<void> {
  try {
    const held = await keys<string>(store);
    const wanted = keysWithFiles();
    await Promise.all(held.filter((key) => !wanted.has(key)).map((key) => del(key, store)));
  } catch {}
}
