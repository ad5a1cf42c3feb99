/*
 * Checks the ZIP reader and writer against a sample archive, against each other's results and
 * against damaged bytes. What `writeZip` makes goes back through `readZip`, so names, order and
 * contents must survive both ways. The limit on unpacked size is tested on `inflateRaw` directly,
 * with a small bound in place of the default.
 */
import { expect, test } from 'vitest';
import { readZip, writeZip } from '../zip';
import { inflateRaw } from './inflate';
import members from './members.zip?url';

const DAMAGED = 'Файл повреждён или это не документ Office';
/**
 * Each call fetches a fresh copy, so a test may overwrite its bytes without affecting others.
 */
const sample = async () => new Uint8Array(await (await fetch(members)).arrayBuffer());

test("another program's container: the later of two files with one name, packed and stored ones, names in Russian", async () => {
  const files = readZip(await sample());
  // A repeated name replaces the earlier value in the map but keeps its first position.
  expect([...files.keys()]).toEqual(['word/document.xml', 'Папка/файл.txt', 'empty']);
  const document = files.get('word/document.xml')!;
  expect(await document.text()).toBe('Договор '.repeat(200));
  // `toBe` compares identity: the entry keeps its first promise, so both calls give the same
  // array.
  expect(await document.bytes()).toBe(await document.bytes());
  expect(await files.get('Папка/файл.txt')!.text()).toBe('stored');
  expect(await files.get('empty')!.text()).toBe('');
});

test('what was written is read back, in its order, also when it is a part of a larger buffer', async () => {
  const picture = crypto.getRandomValues(new Uint8Array(1000));
  const long = 'Строка таблицы\n'.repeat(100_000);
  const blob = await writeZip(
    [
      ['b.xml', '<ж/>'],
      ['long.xml', long],
      ['a/picture.png', picture],
    ],
    'application/x-test',
  );
  expect(blob.type).toBe('application/x-test');
  expect(blob.size).toBeLessThan(100_000);

  // The view starts at byte 6 of its buffer, while offsets in the archive count from the archive's
  // own start.
  const within = new Uint8Array(await new Blob(['before', blob, 'after']).arrayBuffer()).subarray(6, 6 + blob.size);
  const files = readZip(within);
  expect([...files.keys()]).toEqual(['b.xml', 'long.xml', 'a/picture.png']);
  expect(await files.get('b.xml')!.text()).toBe('<ж/>');
  expect(await files.get('long.xml')!.text()).toBe(long);
  expect(await files.get('a/picture.png')!.bytes()).toEqual(picture);
});

test('a file goes from one container into another as it is', async () => {
  const files = readZip(await sample());
  // Entries carry `data`, so `writeZip` copies their packed bytes, method and checksum without
  // compressing again.
  const again = readZip(await (await writeZip([...files], '')).arrayBuffer());
  expect([...again.keys()]).toEqual([...files.keys()]);
  for (const [name, { data }] of files) expect(again.get(name)!.data).toEqual(data);
  expect(await again.get('word/document.xml')!.text()).toBe('Договор '.repeat(200));
});

test('a comment of any length may follow, more may not', async () => {
  const empty = [0x50, 0x4b, 5, 6, ...Array(18).fill(0)];
  const followed = (length: number) => new Uint8Array([...empty, ...Array(length).fill(0)]);
  expect(readZip(followed(65535)).size).toBe(0);
  // The file has 65558 bytes, so the search for the 22-byte end record runs from 65536 down to 1
  // and misses the one at 0.
  expect(() => readZip(followed(65536))).toThrow(DAMAGED);
});

test('damaged containers fail with words for the user', async () => {
  expect(() => readZip(new ArrayBuffer(3))).toThrow(DAMAGED);
  expect(() => readZip(new TextEncoder().encode('Это просто текст, а не документ'))).toThrow(DAMAGED);
  // A document with a password is an OLE container.
  const name = new Uint8Array(new Uint16Array([...'EncryptedPackage'].map((letter) => letter.charCodeAt(0))).buffer);
  // 69 is "E", the first byte of the name: 500 false starts that the search must pass.
  const locked = new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, ...Array(500).fill(69), ...name, ...Array(99).fill(0)]);
  expect(() => readZip(locked)).toThrow('Файл защищён паролем');
  const lost = await sample();
  // The directory would begin beyond the end.
  lost.fill(0x7f, lost.length - 28, lost.length - 24);
  expect(() => readZip(lost)).toThrow(DAMAGED);
});

test('a stream that is broken or unpacks to too much fails', async () => {
  const zeros = new Blob([new Uint8Array(5_000_000)]).stream().pipeThrough(new CompressionStream('deflate-raw'));
  const packed = new Uint8Array(await new Response(zeros).arrayBuffer());
  // The bound applies while pieces arrive, so unpacking stops before all five million bytes are
  // collected.
  await expect(inflateRaw(packed, 1_000_000)).rejects.toThrow('Файл слишком большой');
  await expect(inflateRaw(packed.subarray(0, 100))).rejects.toThrow();
  expect((await inflateRaw(packed)).length).toBe(5_000_000);
});
