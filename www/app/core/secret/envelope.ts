import type { Me, MediaOf, MessageType } from '#common/types';
import { ApiError } from '../api';
import { bus } from '../bus';
import { fromBase64, toBase64 } from '../codes/base64';
import { state } from '../state';
import { ECDH, e2eSupported, type OwnKey, ownKey, type PublicKey, publicKey, publishedKey, UNSUPPORTED } from './devicekey';

/** The content of a secret message before encryption. */
export interface SecretPayload {
  t?: MessageType;
  text?: string;
  media?: MediaOf[MessageType] | null;
  /** The mark of the answered message's envelope, or null. Earlier versions don't have it. */
  re?: string | null;
}

/** What is encrypted: the content, and the sender's public key (its `x`). */
type Sealed = SecretPayload & { by?: string };

/** The text of an encrypted message. Other clients read it, so its names, their order and the kinds of base64 are fixed. */
interface Envelope {
  v: 1;
  /** The keys of the sender and the recipient. */
  s: Pick<PublicKey, 'x' | 'y'>;
  r: Pick<PublicKey, 'x' | 'y'>;
  iv: string;
  ct: string;
}

type User = Pick<Me, 'id'>;

const bytes = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text);

const KEY_LIVES = 60_000;
const peerKeys = new Map<number, { at: number; pub: PublicKey }>();

/** The key of a person. If they change devices, it is updated within a minute, or as soon as they write. */
export async function peerPub(userId: number): Promise<PublicKey> {
  const known = peerKeys.get(userId);
  if (known && Date.now() - known.at < KEY_LIVES) return known.pub;
  const pub = await publishedKey(userId);
  if (!pub) throw new ApiError('Собеседник ещё не создал ключ шифрования', 200);
  peerKeys.set(userId, { at: Date.now(), pub });
  return pub;
}

/** Forgets the peer's key when they write with another one. They couldn't read an answer encrypted with the old one. */
function noteSender(chatId: number, { x }: Envelope['s']): void {
  const peer = state.chats.get(chatId)?.peer?.id ?? 0;
  if (peerKeys.get(peer)?.pub.x !== x) peerKeys.delete(peer);
}

// The service may just have noted in the chat that the key is new.
bus.on('ws:message', ({ type, chat_id }) => {
  if (type === 'system') peerKeys.delete(state.chats.get(chat_id)?.peer?.id ?? 0);
});

const chatKeys = new Map<string, CryptoKey>();

/** The key of a chat between two devices. Both derive the same one. */
async function sharedKey(own: OwnKey, peer: Envelope['s'], chatId: number): Promise<CryptoKey> {
  const name = `${own.pub.x}|${peer.x}|${chatId}`;
  const known = chatKeys.get(name);
  if (known) return known;
  const pub = await crypto.subtle.importKey('jwk', { ...publicKey(peer) }, ECDH, false, []);
  const secret = await crypto.subtle.deriveBits({ name: 'ECDH', public: pub }, own.privateKey, 256);
  const key = await crypto.subtle.deriveKey(
    { name: 'HKDF', hash: 'SHA-256', salt: bytes('lorbexa-sealed-w2'), info: bytes(`chat:${chatId}`) },
    await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveKey']),
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt', 'decrypt'],
  );
  chatKeys.set(name, key);
  return key;
}

/** Encrypts the content of a message for the two devices. */
export async function encryptFor(me: User, peerId: number, chatId: number, payload: SecretPayload): Promise<string> {
  const own = await ownKey(me.id);
  const { pub } = own;
  const peer = await peerPub(peerId);
  const key = await sharedKey(own, peer, chatId);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const ct = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, bytes(JSON.stringify({ ...payload, by: pub.x })));
  const envelope: Envelope = { v: 1, s: { x: pub.x, y: pub.y }, r: { x: peer.x, y: peer.y }, iv: toBase64(iv), ct: toBase64(ct) };
  return JSON.stringify(envelope);
}

/** What is known of an envelope that was opened. */
interface Seal {
  /** Whether the user's own key has sealed it. */
  mine: boolean;
  /** Differs for each envelope, and can't be changed without the key. */
  mark: string;
  /** The public key of the other side. */
  key: string;
}

/** The mark of an envelope, if it has one. */
export function markOf(envelope = ''): string | undefined {
  try {
    return toBase64(fromBase64((JSON.parse(envelope) as Envelope).iv));
  } catch {
    return undefined;
  }
}

const seals = new WeakMap<SecretPayload, Seal>();
export const sealOf = (payload: SecretPayload): Seal => seals.get(payload) as Seal;

/** By the text of the envelope: the service could give another message the same id. */
const opened = new Map<string, { reader: string; payload: SecretPayload }>();

export const BROKEN = 'Не удалось расшифровать сообщение';

/** The content of an encrypted message, or the reason why it can't be read. Never rejects. */
export async function decryptEnvelope(me: User, chatId: number, text: string): Promise<SecretPayload | { error: string }> {
  const reader = `${me.id} ${chatId}`;
  const known = opened.get(text);
  if (known?.reader === reader) return known.payload;
  if (!e2eSupported()) return { error: UNSUPPORTED };
  try {
    const own = await ownKey(me.id);
    const { s, r, iv: given, ct } = JSON.parse(text) as Envelope;
    const mine = s.x === own.pub.x;
    const peer = mine ? r : r.x === own.pub.x ? s : null;
    if (!peer) return { error: 'Сообщение зашифровано для другого устройства' };
    const key = await sharedKey(own, peer, chatId);
    const iv = fromBase64(given);
    const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, fromBase64(ct));
    const { by, ...payload } = JSON.parse(new TextDecoder().decode(plain)) as Sealed;
    // Both sides have the same key, so the names on the envelope could be exchanged. Earlier versions have no name inside.
    if (by !== undefined && by !== s.x) throw new TypeError('Sealed by the other side');
    seals.set(payload, { mine, mark: toBase64(iv), key: peer.x });
    opened.set(text, { reader, payload });
    if (!mine) noteSender(chatId, s);
    return payload;
  } catch {
    return { error: BROKEN };
  }
}
