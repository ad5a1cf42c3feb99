/** Reads the version of an Android package. Its manifest is binary XML, and may refer to a table of texts. */

const [STRINGS, ELEMENT, ATTRIBUTES, TYPE, PACKAGE] = [0x0001, 0x0102, 0x0180, 0x0201, 0x0200];
/**
 * Attributes are recognized by these resource ids, not by their names in the text pool.
 */
const [VERSION_CODE, VERSION_NAME] = [0x0101021b, 0x0101021c];
/** Types of values. */
const [REFERENCE, TEXT] = [0x01, 0x03];
/**
 * Stands in a table of offsets for an entry without a value in this configuration.
 */
const NONE = 0xffffffff;
const UTF8 = 0x100;
const SPARSE = 1;
const COMPLEX = 1;

/**
 * One piece of the file with its header. `bytes` begins at the header and shares memory with the
 * file, so offsets inside it count from the chunk's start.
 */
interface Chunk {
  type: number;
  /** Where the content begins. */
  body: number;
  bytes: Buffer;
}

/**
 * Walks over neighbouring chunks without entering them; nested ones need another call that starts
 * at the parent's `body`.
 */
function* chunks(bytes: Buffer, from: number): Generator<Chunk> {
  for (let at = from; at + 8 <= bytes.length; ) {
    const size = bytes.readUInt32LE(at + 4);
    // A chunk can't be shorter than its header of 8 bytes, and a size of zero would keep the loop
    // in one place forever.
    if (size < 8) return;
    yield { type: bytes.readUInt16LE(at), body: bytes.readUInt16LE(at + 2), bytes: bytes.subarray(at, at + size) };
    at += size;
  }
}

/** Reads a string pool. Returns a function that finds a text by its index. */
function pool(bytes: Buffer): (index: number) => string {
  const [count, utf8, start] = [bytes.readUInt32LE(8), !!(bytes.readUInt32LE(16) & UTF8), bytes.readUInt32LE(20)];
  return (index) => {
    if (index >= count) return '';
    let at = start + bytes.readUInt32LE(28 + index * 4);
    const length = (): number => {
      // A length takes one unit, or two if the high bit of the first is set. In UTF-8 the bytes
      // 0x81 0x05 give (1 << 8) | 5 = 261, and `at` moves on by two.
      const [first, next] = utf8 ? [bytes[at], bytes[at + 1]] : [bytes.readUInt16LE(at), bytes.readUInt16LE(at + 2)];
      const [high, shift, step] = utf8 ? [0x80, 8, 1] : [0x8000, 16, 2];
      at += first & high ? step * 2 : step;
      return first & high ? ((first & (high - 1)) << shift) | next : first;
    };
    // UTF-8 texts have two lengths, in letters and then in bytes. The first has to be read even
    // there, because that moves `at` to the second.
    const letters = length();
    if (!utf8) return bytes.toString('utf16le', at, at + letters * 2);
    const size = length();
    return bytes.toString('utf8', at, at + size);
  };
}

/** The text behind a resource id. */
function textOf(table: Buffer, id: number): string {
  let texts: ((index: number) => string) | undefined;
  for (const chunk of chunks(table, table.readUInt16LE(2))) {
    if (chunk.type === STRINGS) texts = pool(chunk.bytes);
    // An id has three parts: 0x7f020001 is package 0x7f, type 0x02, entry 0x0001.
    if (chunk.type !== PACKAGE || chunk.bytes.readUInt32LE(8) !== id >>> 24) continue;
    for (const { type, body, bytes } of chunks(chunk.bytes, chunk.body)) {
      const entry = id & 0xffff;
      if (type !== TYPE || bytes[8] !== ((id >>> 16) & 0xff) || bytes[9] & SPARSE || entry >= bytes.readUInt32LE(12)) continue;
      const offset = bytes.readUInt32LE(body + entry * 4);
      // Another chunk of the same type, for other configurations, may still have the entry, so the
      // search goes on.
      if (offset === NONE) continue;
      const at = bytes.readUInt32LE(16) + offset;
      if (bytes.readUInt16LE(at + 2) & COMPLEX || bytes[at + 11] !== TEXT) continue;
      return texts?.(bytes.readUInt32LE(at + 12)) ?? '';
    }
  }
  return '';
}

export interface PackageInfo {
  version_code: number;
  version_name: string;
}

/** The version in a manifest. `table` has the resources to which it may refer. */
export function versionIn(manifest: Buffer, table?: Buffer): PackageInfo {
  const found: PackageInfo = { version_code: 0, version_name: '' };
  let texts = (_: number): string => '';
  let names: Buffer = Buffer.alloc(0);
  for (const { type, body, bytes } of chunks(manifest, manifest.readUInt16LE(2))) {
    if (type === STRINGS) texts = pool(bytes);
    if (type === ATTRIBUTES) names = bytes.subarray(body);
    if (type !== ELEMENT) continue;
    const [start, size, count] = [bytes.readUInt16LE(body + 8), bytes.readUInt16LE(body + 10), bytes.readUInt16LE(body + 12)];
    for (let i = 0; i < count; i++) {
      const at = body + start + i * size;
      // A name is an index, the same for the pool and the list of ids. Index 1 means bytes 4 to 7
      // of `names`; an index past its end gives id 0, which matches nothing.
      const name = bytes.readUInt32LE(at + 4) * 4;
      const id = name + 4 <= names.length ? names.readUInt32LE(name) : 0;
      const [kind, value] = [bytes[at + 15], bytes.readUInt32LE(at + 16)];
      if (id === VERSION_CODE) found.version_code = value;
      if (id === VERSION_NAME) found.version_name = kind === REFERENCE ? (table ? textOf(table, value) : '') : texts(value);
    }
    // Only the first element, `manifest`, matters.
    return found;
  }
  return found;
}
