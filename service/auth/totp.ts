import { createHmac } from 'node:crypto';

/** The codes of authenticator apps: a shared secret and the clock make the same six digits on both sides. */

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';

/** Bytes as the letters that people type into their app. */
export function base32(bytes: Buffer): string {
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  return (bits.match(/.{1,5}/g) ?? []).map((five) => LETTERS[Number.parseInt(five.padEnd(5, '0'), 2)]).join('');
}

/** How many seconds a code lasts. */
const STEP = 30;

export function codeAt(secret: Buffer, step: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(step));
  const mark = createHmac('sha1', secret).update(counter).digest();
  const number = mark.readUInt32BE(mark[19] & 15) & 0x7fffffff;
  return String(number % 1_000_000).padStart(6, '0');
}

/** The step that a code belongs to. Clocks may go a little wrong; a code that was used, or an older one, counts no more. */
export function stepOf(secret: Buffer, code: string, used = 0, now = Date.now()): number | undefined {
  const present = Math.floor(now / 1000 / STEP);
  return [present, present - 1, present + 1].find((step) => step > used && codeAt(secret, step) === code);
}
