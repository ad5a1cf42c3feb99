import type { Me } from '#common/types';
import { api } from '../api';
import { keepFirst } from '../device/vault';
import { ls } from '../ls';
import { untilAnswered } from '../net/untilanswered';

/** A public key as a JSON Web Key. The order of its fields is fixed. */
export interface PublicKey {
  kty: 'EC';
  crv: 'P-256';
  x: string;
  y: string;
}

export interface OwnKey {
  pub: PublicKey;
  privateKey: CryptoKey;
}

export const ECDH = { name: 'ECDH', namedCurve: 'P-256' } as const;

/** Browsers have `crypto.subtle` on secure pages only. */
export const e2eSupported = (): boolean => isSecureContext && !!globalThis.crypto?.subtle;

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

/** The private key can't be exported, not even by this program. */
async function load(userId: number): Promise<OwnKey> {
  const name = `e2e_${userId}`;
  // Earlier versions kept the private key in local storage.
  const { pub, priv } = ls.get<{ pub?: PublicKey; priv?: JsonWebKey } | null>(name) ?? {};
  const own = await keepFirst(name, async () =>
    pub && priv ? { pub: publicKey(pub), privateKey: await crypto.subtle.importKey('jwk', priv, ECDH, false, ['deriveBits']) } : makePair(),
  );
  ls.set(name, { pub: own.pub });
  return own;
}

let mine: { userId: number; key: Promise<OwnKey> } | undefined;

/** The key pair of a user on this device, made on first use. */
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

/** The key with which others encrypt for a person, if there is one. */
export async function publishedKey(userId: number): Promise<PublicKey | null> {
  const { pub } = await api.get<{ pub?: string }>(`/api/users/${userId}/key`);
  return pub ? (JSON.parse(pub) as PublicKey) : null;
}

async function publish(me: Pick<Me, 'id'>, force = false, password?: string): Promise<void> {
  const { pub } = await ownKey(me.id);
  if (!(await publishedKey(me.id)) || force) await api.put('/api/keys', { pub: JSON.stringify(pub), password });
}

/** Takes the user's secret chats over from another device. Fails when the password is wrong. */
export const takeOver = (me: Pick<Me, 'id'>, password: string): Promise<void> => publish(me, true, password);

const giveUp = (error: unknown): void => console.error('e2e init', error);

/** Makes a key for this device, and publishes it if the user has none yet, or always with `force`. Never fails. */
export async function initE2E(me: Pick<Me, 'id'> | null, force = false): Promise<void> {
  if (e2eSupported() && me) await publish(me, force).catch(giveUp);
}

/** The same at the start of the application. Without a connection, it tries again with the next one: nobody would notice a missing key. */
export async function keepE2E(me: Pick<Me, 'id'> | null): Promise<void> {
  if (e2eSupported() && me) await untilAnswered(() => publish(me)).catch(giveUp);
}

/** Whether secret messages to the user are encrypted for this device. Undefined when the service doesn't answer. */
export async function isThisDevice(me: Pick<Me, 'id'>): Promise<boolean | undefined> {
  try {
    const { pub } = await ownKey(me.id);
    return (await publishedKey(me.id))?.x === pub.x;
  } catch {
    return undefined;
  }
}
