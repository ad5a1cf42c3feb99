import { del, get, set, update } from 'idb-keyval';
import { openStore } from './database';

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

/** A database apart from the cache, which people may empty. */
const store = openStore('quorvex-vault');

/** The key that encrypts the values. Scripts can use but never read it. Pages over plain http have none. */
let sealing: Promise<CryptoKey | null> | undefined;

/**
 * The value under a name, made on first use. Two tabs that begin together end with the same one. Fails when the storage does: a second
 * key would make everything sealed with the first unreadable.
 */
export async function keepFirst<T>(name: string, make: () => Promise<T>): Promise<T> {
  const kept = await get<T>(name, store);
  if (kept) return kept;
  const fresh = await make();
  await update<T>(name, (now) => now ?? fresh, store);
  return (await get<T>(name, store)) ?? fresh;
}

const makeKey = async (): Promise<CryptoKey | null> => {
  if (!globalThis.crypto?.subtle) return null;
  return keepFirst('key', () => crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']));
};

const theKey = (): Promise<CryptoKey | null> => {
  sealing ??= makeKey().catch((error) => {
    sealing = undefined;
    throw error;
  });
  return sealing;
};

async function seal(key: CryptoKey, plain: string): Promise<Sealed> {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  return { iv, data: await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(plain)) };
}

/** The encrypted storage of session tokens and other secrets. Without storage in the browser, nothing is kept. */
export const vault = {
  async get<T>(name: string): Promise<T | null> {
    try {
      const kept = await get<Sealed | { plain: string }>(`v_${name}`, store);
      if (!kept) return null;
      if ('plain' in kept) return JSON.parse(kept.plain) as T;
      const key = await theKey();
      if (!key) return null;
      const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: kept.iv }, key, kept.data);
      return JSON.parse(new TextDecoder().decode(text)) as T;
    } catch {
      return null;
    }
  },

  /** Returns false when the value couldn't be kept. */
  async set(name: string, value: unknown): Promise<boolean> {
    try {
      const plain = JSON.stringify(value);
      const key = await theKey();
      await set(`v_${name}`, key ? await seal(key, plain) : { plain }, store);
      return true;
    } catch {
      return false;
    }
  },

  async del(name: string): Promise<void> {
    try {
      await del(`v_${name}`, store);
    } catch {}
  },
};
