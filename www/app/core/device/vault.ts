import { del, get, set, update } from 'idb-keyval';
import { openStore } from './database';

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

/** Credentials have a database of their own: emptying the cache leaves them alone. */
const store = openStore('quorvex-vault');

/** Seals values where the page is secure; the key can be used but never read. A plain-http page has no such key. */
let sealing: Promise<CryptoKey | null> | undefined;

/**
 * What is kept under the name, made on first use: two tabs that begin together end with the same. For keys, which the
 * browser keeps without letting anybody read them. Fails when the storage does: nobody must get a second key for that.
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

/** The protected storage of session tokens and other secrets. Where the browser has no storage at all, nothing is kept. */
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

  /** Answers whether the value is kept. */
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
