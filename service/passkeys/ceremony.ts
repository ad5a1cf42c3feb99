import { createHash, createPublicKey, type JsonWebKey, verify } from 'node:crypto';
import { refuse } from '../base/refusal';
import { type Cbor, readCbor } from './cbor';

/** Checks of WebAuthn answers. */

const sha256 = (data: Buffer): Buffer => createHash('sha256').update(data).digest();
export const fromUrl = (text: unknown): Buffer => Buffer.from(String(text ?? ''), 'base64url');

export interface Expected {
  type: 'webauthn.create' | 'webauthn.get';
  challenge: string;
  /** The site's host name. */
  site: string;
}

/** Refuses an answer to another question or from another site. */
export function checkClient(data: Buffer, { type, challenge, site }: Expected): void {
  let said: Record<string, unknown> = {};
  try {
    said = JSON.parse(data.toString());
  } catch {}
  const origin = URL.canParse(String(said.origin)) ? new URL(String(said.origin)).hostname : '';
  if (said.type !== type || said.challenge !== challenge || origin !== site) refuse(400, 'Ключ доступа не подошёл. Попробуйте ещё раз');
}

interface Authenticator {
  counter: number;
  /** Somebody has confirmed it at the device. */
  present: boolean;
  backed_up: boolean;
  /** The bytes after the fixed part: a new key. */
  rest: Buffer;
}

export function readAuthenticator(data: Buffer, site: string): Authenticator {
  const flags = data[32] ?? 0;
  if (!data.subarray(0, 32).equals(sha256(Buffer.from(site)))) refuse(400, 'Ключ доступа создан для другого сайта');
  return { present: !!(flags & 1), backed_up: !!(flags & 16), counter: data.readUInt32BE(33), rest: data.subarray(37) };
}

const text = (value: Cbor | undefined): string => (Buffer.isBuffer(value) ? value.toString('base64url') : '');

/** Turns a public key from the COSE format into a JSON Web Key. */
function keyOf(cose: Map<Cbor, Cbor>): JsonWebKey {
  if (cose.get(3) === -7) return { kty: 'EC', crv: 'P-256', x: text(cose.get(-2)), y: text(cose.get(-3)) };
  if (cose.get(3) === -257) return { kty: 'RSA', n: text(cose.get(-1)), e: text(cose.get(-2)) };
  return refuse(400, 'Этот вид ключей не поддерживается');
}

/** Reads the key that an authenticator has just made. */
export function readNewKey(
  attestation: Buffer,
  site: string,
): { id: string; key: JsonWebKey } & Pick<Authenticator, 'counter' | 'backed_up'> {
  const data = (readCbor(attestation).value as Map<Cbor, Cbor>).get('authData') as Buffer;
  const { rest, present, counter, backed_up } = readAuthenticator(data, site);
  if (!present) refuse(400, 'Ключ доступа не подтверждён');
  const length = rest.readUInt16BE(16);
  const key = keyOf(readCbor(rest.subarray(18 + length)).value as Map<Cbor, Cbor>);
  createPublicKey({ key, format: 'jwk' });
  return { id: rest.subarray(18, 18 + length).toString('base64url'), key, counter, backed_up };
}

/** Checks the signature of an answer. */
export const isSigned = (key: JsonWebKey, authenticator: Buffer, client: Buffer, signature: Buffer): boolean =>
  verify('sha256', Buffer.concat([authenticator, sha256(client)]), createPublicKey({ key, format: 'jwk' }), signature);
