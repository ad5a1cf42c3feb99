import { clear, createStore, del, entries, get } from 'idb-keyval';

const kv = createStore('quorvex', 'kv');

/** A browser that denies its storage throws at once, not through the promise. */
const store: typeof kv = async (mode, work) => kv(mode, work);

/** The local copy of chats and messages. A browser without such a store simply has no cache: nothing here ever fails. */
export const cget = <T>(key: string): Promise<T | null> =>
  get<T>(key, store).then(
    (value) => value ?? null,
    () => null,
  );

let ended = false;

/** Nothing is written any more: the user of this page has gone, and the next one's copy may lie there already. */
export function cend(): void {
  ended = true;
}

export async function cset(key: string, value: unknown): Promise<void> {
  if (ended) return;
  store('readwrite', (records) => {
    records.put(value, key);
    // A page that ends takes what is not committed with it.
    records.transaction.commit();
  }).catch(() => {});
}

/** Changes a value in one step, so that two changes at the same time don't undo each other. */
export async function cedit<T>(key: string, edit: (value: T) => T): Promise<void> {
  if (ended) return;
  await store('readwrite', (records) => {
    const kept = records.get(key);
    kept.onsuccess = () => {
      if (kept.result !== undefined) records.put(edit(kept.result), key);
    };
  }).catch(() => {});
}

export const cdel = (key: string): Promise<void> => del(key, store).catch(() => {});

/** Forgets the messages of a chat, with those of its topics. */
export const cdelMessages = (chatId: number): Promise<void> =>
  store('readwrite', (records) => {
    records.delete(`m_${chatId}`);
    records.delete(IDBKeyRange.bound(`m_${chatId}_t`, `m_${chatId}_u`));
  }).catch(() => {});

export const cclear = (): Promise<void> => clear(store).catch(() => {});

/** What the storage page lists. */
export async function centries(): Promise<{ key: string; size: number; count: number }[]> {
  const all = await entries(store).catch(() => []);
  return all.map(([key, value]) => ({
    key: String(key),
    size: new TextEncoder().encode(JSON.stringify(value) ?? '').length,
    count: Array.isArray(value) ? value.length : 0,
  }));
}
