import { expect, test } from 'vitest';
import { decodeText } from './decode';

test.each([
  ['UTF-8', [0xd0, 0x96, 0x3b, 0x31], 'Ж;1'],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0xd0, 0x96], 'Ж'],
  ['windows-1251', [0xd6, 0xe5, 0xed, 0xe0, 0x3b, 0xb9], 'Цена;№'],
  ['UTF-16, little end first', [0xff, 0xfe, 0x16, 0x04, 0x3b, 0x00], 'Ж;'],
  ['UTF-16, big end first', [0xfe, 0xff, 0x04, 0x16, 0x00, 0x3b], 'Ж;'],
  ['windows-1251 that starts like UTF-16', [0xff, 0xfe, 0x31], 'яю1'],
  ['nothing', [], ''],
])('reads %s', (_, bytes, text) => {
  expect(decodeText(new Uint8Array(bytes))).toBe(text);
  expect(decodeText(new Uint8Array(bytes).buffer)).toBe(text);
});
