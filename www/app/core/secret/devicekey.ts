import type { Me } from '#common/types';
import { api } from '../api';
import { keepFirst } from '../device/vault';
import { ls } from '../ls';
import { untilAnswered } from '../net/untilanswered';

/** A public key in the form of a JSON Web Key, its fields in this order. */
export interface PublicKey {
  kty: 'EC';
  crv: 'P-256';
  x: string;
  y: string;
}

interface OwnKey {
  pub: PublicKey;
  privateKey: CryptoKey;
}

export const ECDH = { name: 'ECDH', namedCurve: 'P-256' } as const;

/** Secret chats need the browser's cryptography, which it has on secure pages only. */
export const e2eSupported = (): boolean => isSecureContext && !!globalThis.crypto?.subtle;

/** What is said where it is missing. */
export const UNSUPPORTED = 'Секретные чаты доступны в приложении Vantiro';

export const publicKey = ({ x, y }: Pick<JsonWebKey, 'x' | 'y'>): PublicKey => ({
  kty: 'EC',
  crv: 'P-256',
  x: x as string,
  y: y as string,
});

async function makePair(): Promise<OwnKey> {
  const pair = await crypto.subtle.generateKey(ECDH, false, ['deriveBits']);
  return { pub: publicKey(await crypto.subtle.exportKey('jwk', pair.publicKey)), privateKey: pair.privateKey };
}

/** The private key never leaves the device, and not even this program can read it. */
async function load(userId: number): Promise<OwnKey> {
  const name = `e2e_${userId}`;
  // An earlier version kept the private key in plain sight.
  const { pub, priv } = ls.get<{ pub?: PublicKey; priv?: JsonWebKey } | null>(name) ?? {};
  const own = await keepFirst(name, async () =>
    pub && priv ? { pub: publicKey(pub), privateKey: await crypto.subtle.importKey('jwk', priv, ECDH, false, ['deriveBits']) } : makePair(),
  );
  ls.set(name, { pub: own.pub });
  return own;
}

let mine: { userId: number; key: Promise<OwnKey> } | undefined;

/** This device's key pair of a user, made on first use. */
export function ownKey(userId: number): Promise<OwnKey> {
  if (mine?.userId !== userId) {
    const entry = { userId, key: load(userId) };
    mine = entry;
    entry.key.catch(() => {
      if (mine === entry) mine = undefined;
    });
  }
  return mine.key;
}

/** The key that others encrypt for, if the person has one. */
export async function publishedKey(userId: number): Promise<PublicKey | null> {
  const { pub } = await api.get<{ pub?: string }>(`/api/users/${userId}/key`);
  return pub ? (JSON.parse(pub) as PublicKey) : null;
}

async function publish(me: Pick<Me, 'id'>, force = false): Promise<void> {
  const { pub } = await ownKey(me.id);
  if (!(await publishedKey(me.id)) || force) await api.put('/api/keys', { pub: JSON.stringify(pub) });
}

const giveUp = (error: unknown): void => console.error('e2e init', error);

/**
 * Makes sure that this device has a key, and publishes it when the user has none yet. With `force` this device takes the
 * secret chats over from another one. Never fails.
 */
export async function initE2E(me: Pick<Me, 'id'> | null, force = false): Promise<void> {
  if (e2eSupported() && me) await publish(me, force).catch(giveUp);
}

/** The same at a start. What finds no connection is done with the next one: nobody would notice that the key is missing. */
export async function keepE2E(me: Pick<Me, 'id'> | null): Promise<void> {
  if (e2eSupported() && me) await untilAnswered(() => publish(me)).catch(giveUp);
}

/** Whether secret messages to the user are encrypted for this device; undefined as long as the service doesn't say. */
export async function isThisDevice(me: Pick<Me, 'id'>): Promise<boolean | undefined> {
  try {
    const { pub } = await ownKey(me.id);
    return (await publishedKey(me.id))?.x === pub.x;
  } catch {
    return undefined;
  }
}
