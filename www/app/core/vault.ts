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

const makeKey = async (): Promise<CryptoKey | null> => {
  if (!globalThis.crypto?.subtle) return null;
  const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  // Two tabs that start together must end with one key.
  await update<CryptoKey>('key', (kept) => kept ?? fresh, store);
  return (await get<CryptoKey>('key', store)) ?? null;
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
