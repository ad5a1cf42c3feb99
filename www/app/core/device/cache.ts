import { clear, entries, get } from 'idb-keyval';
import { ignore } from '../async';
import { isCurrent } from '../net/session';
import { openStore } from './database';

const store = openStore('quorvex');

/** The local copy of chats and messages. It never fails: where the browser has no storage, there is no cache. */
export const cget = <T>(key: string): Promise<T | null> =>
  get<T>(key, store).then(
    (value) => value ?? null,
    () => null,
  );

const startingWith = (start: string): IDBKeyRange => IDBKeyRange.bound(start, `${start}\uffff`);

/** The values whose keys begin with `start`, by the rest of the key. */
export const cgetAll = <T>(start: string): Promise<Map<string, T>> =>
  store('readonly', async (records) => {
    const requests = [records.getAllKeys(startingWith(start)), records.getAll(startingWith(start))];
    await new Promise((resolve, reject) => {
      records.transaction.oncomplete = resolve;
      records.transaction.onabort = reject;
    });
    const [keys, values] = requests.map(({ result }) => result);
    return new Map(keys.map((key, at) => [String(key).slice(start.length), values[at] as T]));
  }).catch(() => new Map());

let ended = false;
const mayWrite = (): boolean => !ended && isCurrent();

/** Stops all writing: after signing out, the next user's copy may be there already. */
export function cend(): void {
  ended = true;
}

/** Writes values in one transaction. Values whose keys begin with `instead` are deleted first. */
export async function csetAll(values: [key: string, value: unknown][], instead?: string): Promise<void> {
  if (!mayWrite()) return;
  store('readwrite', (records) => {
    if (instead) records.delete(startingWith(instead));
    for (const [key, value] of values) records.put(value, key);
    // When the page ends, uncommitted transactions are lost.
    records.transaction.commit();
  }).catch(ignore);
}

export const cset = (key: string, value: unknown): Promise<void> => csetAll([[key, value]]);

/** Changes a value in one transaction, so that two changes at once don't undo each other. */
export async function cedit<T>(key: string, edit: (value: T) => T): Promise<void> {
  if (!mayWrite()) return;
  await store('readwrite', (records) => {
    const kept = records.get(key);
    kept.onsuccess = () => {
      if (kept.result !== undefined) records.put(edit(kept.result), key);
    };
  }).catch(ignore);
}

/** Forgets the messages of a chat and of its topics. */
export const cdelMessages = (chatId: number): Promise<void> =>
  store('readwrite', (records) => {
    records.delete(`m_${chatId}`);
    records.delete(startingWith(`m_${chatId}_t`));
  }).catch(ignore);

/** Forgets the messages of all topics but these: the rest are deleted, or hidden from the user. */
export const ckeepTopics = (chatId: number, topics: { id: number }[]): Promise<void> =>
  store('readwrite', (records) => {
    const start = `m_${chatId}_t`;
    const kept = new Set(topics.map(({ id }) => start + id));
    const keys = records.getAllKeys(startingWith(start));
    keys.onsuccess = () => {
      for (const key of keys.result) if (!kept.has(String(key))) records.delete(key);
    };
  }).catch(ignore);

export const cclear = (): Promise<void> => clear(store).catch(ignore);

/** What the storage page lists. */
export async function centries(): Promise<{ key: string; size: number; count: number }[]> {
  const all = await entries(store).catch(() => []);
  return all.map(([key, value]) => ({
    key: String(key),
    size: new TextEncoder().encode(JSON.stringify(value) ?? '').length,
    count: Array.isArray(value) ? value.length : 0,
  }));
}
