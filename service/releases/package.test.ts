/*
 * Builds small binary manifests and a resource table byte by byte, and checks the version that
 * `versionIn` finds in them. The helpers nest: `u32` writes numbers, `chunk` puts a header before
 * them, `strings` makes a text pool, and `manifest` and `table` join these into whole files.
 */
import { expect, test } from 'vitest';
import { versionIn } from './package';

/** A chunk of a binary manifest: type, header length, total length, the rest of the header, the content. */
function chunk(type: number, head: number[], ...content: Buffer[]): Buffer {
  const rest = Buffer.concat([u32(...head), ...content]);
  const start = Buffer.alloc(8);
  start.writeUInt16LE(type, 0);
  start.writeUInt16LE(8 + head.length * 4, 2);
  start.writeUInt32LE(8 + rest.length, 4);
  return Buffer.concat([start, rest]);
}
/**
 * Numbers as 32-bit words, lowest byte first. The shift by zero keeps values such as 0xffffffff
 * unsigned, as `writeUInt32LE` refuses negative ones.
 */
function u32(...numbers: number[]): Buffer {
  const bytes = Buffer.alloc(numbers.length * 4);
  numbers.forEach((number, at) => void bytes.writeUInt32LE(number >>> 0, at * 4));
  return bytes;
}

function strings(list: string[], utf8: boolean): Buffer {
  const texts = list.map((text) =>
    utf8
      ? Buffer.concat([Buffer.from([text.length, Buffer.byteLength(text)]), Buffer.from(`${text}\0`)])
      : Buffer.concat([Buffer.from([text.length, 0]), Buffer.from(`${text}\0`, 'utf16le')]),
  );
  // Each text begins where those before it end: in UTF-8 `versionCode` takes 2 + 11 + 1 bytes, so
  // the second offset is 14.
  const offsets = texts.map((_, at) => texts.slice(0, at).reduce((sum, { length }) => sum + length, 0));
  return chunk(0x0001, [list.length, 0, utf8 ? 0x100 : 0, 28 + list.length * 4, 0], u32(...offsets), ...texts);
}

/** A manifest with a build number, and a version name that is a text or a reference. */
function manifest(kind: 0x01 | 0x03, value: number, utf8: boolean): Buffer {
  // The type ends up in the highest byte of the fourth word, which is byte 15 of the attribute.
  const attribute = (name: number, type: number, data: number) => u32(0, name, 0xffffffff, 8 | (type << 24), data);
  const element = chunk(
    0x0102,
    [1, 0xffffffff],
    u32(0xffffffff, 0, 20 | (20 << 16), 2, 0),
    attribute(0, 0x10, 57),
    attribute(1, kind, value),
  );
  return chunk(0x0003, [], strings(['versionCode', 'versionName', '3.8.0'], utf8), chunk(0x0180, [], u32(0x0101021b, 0x0101021c)), element);
}

/**
 * The only entry is number 1 of type 2 in package 0x7f, so 0x7f020001 leads to text 1,
 * `3.8.0-beta`.
 */
const table = (): Buffer => {
  const entry = Buffer.concat([Buffer.from([8, 0, 0, 0]), u32(0), Buffer.from([8, 0, 0, 3]), u32(1)]);
  const type = chunk(0x0201, [2, 3, 20 + 12], u32(0xffffffff, 0, 0xffffffff), entry);
  const pack = chunk(0x0200, [0x7f], type);
  return chunk(0x0002, [1], strings(['Vantiro', '3.8.0-beta'], true), pack);
};

test.each([true, false])('a version stands in the manifest, or in the table that it refers to (UTF-8: %s)', (utf8) => {
  expect(versionIn(manifest(0x03, 2, utf8))).toEqual({ version_code: 57, version_name: '3.8.0' });
  expect(versionIn(manifest(0x01, 0x7f020001, utf8), table())).toEqual({ version_code: 57, version_name: '3.8.0-beta' });
  expect(versionIn(manifest(0x01, 0x7f020001, utf8))).toEqual({ version_code: 57, version_name: '' });
});
