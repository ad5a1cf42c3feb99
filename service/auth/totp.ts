import { createHmac } from 'node:crypto';

/** Codes of authenticator apps (RFC 6238): both sides make the same six digits from a shared secret and the time. */

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';

/** Bytes as letters that people can type into their app. */
export function base32(bytes: Buffer): string {
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  return (bits.match(/.{1,5}/g) ?? []).map((five) => LETTERS[Number.parseInt(five.padEnd(5, '0'), 2)]).join('');
}

/** A new code every so many seconds. */
const STEP = 30;

export function codeAt(secret: Buffer, step: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(step));
  const mark = createHmac('sha1', secret).update(counter).digest();
  const number = mark.readUInt32BE(mark[19] & 15) & 0x7fffffff;
  return String(number % 1_000_000).padStart(6, '0');
}

/** The time step of a valid code. Allows a clock that is one step off, but no code at or before the step `used`. */
export function stepOf(secret: Buffer, code: string, used = 0, now = Date.now()): number | undefined {
  const present = Math.floor(now / 1000 / STEP);
  return [present, present - 1, present + 1].find((step) => step > used && codeAt(secret, step) === code);
}
