/*
 * Checks codes and the written form of secrets against fixed values, with no service and no real
 * clock: each test hands in its own time.
 */
import { expect, test } from 'vitest';
import { base32, codeAt, stepOf } from './totp';

const SECRET = Buffer.from('12345678901234567890');

// The last six digits of the test values in RFC 6238.
test.each([
  [59, '287082'],
  [1111111109, '081804'],
  [1234567890, '005924'],
  [20000000000, '353130'],
])('the code %i seconds after the epoch is %s, and counts once', (seconds, code) => {
  const step = Math.floor(seconds / 30);
  expect(codeAt(SECRET, step)).toBe(code);
  for (const late of [-30, 0, 30]) expect(stepOf(SECRET, code, 0, (seconds + late) * 1000)).toBe(step);
  // 59 lies in step 1, but 149 in step 4, where only 3 to 5 pass.
  expect(stepOf(SECRET, code, 0, (seconds + 90) * 1000)).toBeUndefined();
  expect(stepOf(SECRET, code, step, seconds * 1000)).toBeUndefined();
});

test('secrets are written as apps read them', () => {
  expect(base32(SECRET)).toBe('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ');
});
