import { inflateRaw, MOST_BYTES } from './inflate';

/** A file inside a container. Nothing is unpacked before it is asked for, and then only once. */
export interface ZipEntry {
  bytes(): Promise<Uint8Array<ArrayBuffer>>;
  text(): Promise<string>;
}

const DAMAGED = 'Файл повреждён или это не документ Office';

const END = { signature: 0x06054b50, length: 22, longestComment: 0xffff };
const HEADER = { signature: 0x02014b50, length: 46 };
const LOCAL_HEADER_LENGTH = 30;
const STORED = 0;

/** Reads the list of the files in a container, by path. Fails if it isn't one. */
export function readZip(file: Uint8Array<ArrayBuffer> | ArrayBuffer): Map<string, ZipEntry> {
  const bytes = file instanceof Uint8Array ? file : new Uint8Array(file);
  try {
    return readDirectory(bytes);
  } catch {
    // Some place that the directory names lies outside the file.
    throw new Error(DAMAGED);
  }
}

function readDirectory(bytes: Uint8Array<ArrayBuffer>): Map<string, ZipEntry> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEnd(view);
  const count = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);

  const entries = new Map<string, ZipEntry>();
  const unpack = unpacker();
  for (let i = 0; i < count && view.getUint32(at, true) === HEADER.signature; i++) {
    const method = view.getUint16(at + 10, true);
    const size = view.getUint32(at + 20, true);
    const nameLength = view.getUint16(at + 28, true);
    const otherLengths = view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
    const local = view.getUint32(at + 42, true);
    const name = new Uint8Array(view.buffer, view.byteOffset + at + HEADER.length, nameLength);
    // The local header has lengths of its own.
    const start = local + LOCAL_HEADER_LENGTH + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    const data = bytes.subarray(start, start + size);
    entries.set(decode(name), entry(method === STORED ? async () => data : () => unpack(data)));
    at += HEADER.length + nameLength + otherLengths;
  }
  return entries;
}

/** The record that tells where the directory is; only a comment may follow it. */
function findEnd(view: DataView): number {
  const last = view.byteLength - END.length;
  const first = Math.max(0, last - END.longestComment);
  for (let at = last; at >= first; at--) if (view.getUint32(at, true) === END.signature) return at;
  throw new Error(DAMAGED);
}

function entry(read: () => Promise<Uint8Array<ArrayBuffer>>): ZipEntry {
  let bytes: Promise<Uint8Array<ArrayBuffer>> | undefined;
  const once = () => (bytes ??= read());
  return { bytes: once, text: async () => decode(await once()) };
}

const decode = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);

function unpacker(): typeof inflateRaw {
  let room = MOST_BYTES;
  return async (data) => {
    const bytes = await inflateRaw(data, room);
    room -= bytes.length;
    return bytes;
  };
}
