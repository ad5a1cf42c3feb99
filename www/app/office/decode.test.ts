/*
 * Checks that bytes become the expected text and that the detected encoding turns this text into
 * the same bytes again, then that an edited text gets back the line ends of its file.
 */
import { expect, test } from 'vitest';
import { decoded, encoded, lineEndsOf } from './decode';

test.each([
  ['UTF-8', [0xd0, 0x96, 0x3b, 0x31], 'Ж;1'],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0xd0, 0x96], 'Ж'],
  ['windows-1251', [0xd6, 0xe5, 0xed, 0xe0, 0x3b, 0xb9], 'Цена;№'],
  ['UTF-16, little end first', [0xff, 0xfe, 0x16, 0x04, 0x3b, 0x00], 'Ж;'],
  ['UTF-16, big end first', [0xfe, 0xff, 0x04, 0x16, 0x00, 0x3b], 'Ж;'],
  ['windows-1251 that starts like UTF-16', [0xff, 0xfe, 0x31], 'яю1'],
  ["a bank's old letters", [0x8e, 0xe2, 0xaf, 0xe0, 0xa0, 0xa2, 0xa8, 0xe2, 0xa5, 0xab, 0xec, 0x3d, 0xfc, 0x31], 'Отправитель=№1'],
  ['the letters of old mail', [0xf0, 0xd2, 0xc9, 0xd7, 0xc5, 0xd4, 0x21], 'Привет!'],
  ['nothing', [], ''],
])('reads %s, and writes it so', (_, bytes, text) => {
  const file = decoded(new Uint8Array(bytes));
  expect(file.text).toBe(text);
  expect(decoded(new Uint8Array(bytes).buffer)).toEqual(file);
  // The text has no byte order mark, so the mark comes back only because decoded notes it in the
  // encoding.
  expect([...encoded(text, file.encoding)]).toEqual(bytes);
});

test('lines keep their ends, and new ones get that of the others', () => {
  // In the third case x and y are new and get \r\n, which the file has three times, while b keeps
  // its own \n.
  const cases: [before: string, shown: string, after: string][] = [
    ['a\r\nb\r\n', 'a\nx\nb\n', 'a\r\nx\r\nb\r\n'],
    ['a\rb', 'b\nc', 'b\rc'],
    ['a\r\nb\nc\r\nd\r\ne', 'a\nb\nx\ny\nd\ne', 'a\r\nb\nx\r\ny\r\nd\r\ne'],
    ['a', 'a\nb', 'a\nb'],
    ['', '', ''],
  ];
  for (const [before, shown, after] of cases) expect(lineEndsOf(before)(shown), JSON.stringify(before)).toBe(after);
});
