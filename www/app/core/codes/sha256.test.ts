import { expect, test } from 'vitest';
import { sha256 } from './sha256';

test('digests are those of the browser, for texts of every length around a block', async () => {
  for (const text of ['', 'abc', ...[55, 56, 63, 64, 65, 119, 120, 1000].map((length) => 'я'.padEnd(length, 'x'))]) {
    const own = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
    expect(sha256(text)).toBe([...own].map((byte) => byte.toString(16).padStart(2, '0')).join(''));
  }
});
