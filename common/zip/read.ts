import { inflateRaw, MOST_BYTES } from './inflate';

/** A file as it lies in the archive, still packed. */
export interface Packed {
  method: number;
  crc: number;
  /** After unpacking. */
  size: number;
  data: Uint8Array<ArrayBuffer>;
}

/** A file in the archive. It is unpacked on first use, and only once. */
export interface ZipEntry extends Packed {
  bytes(): Promise<Uint8Array<ArrayBuffer>>;
  text(): Promise<string>;
}

/** Office saves documents with a password in another container (OLE), in a stream of this name. */
const LOCKED = { signature: 0xe011cfd0, name: [...'EncryptedPackage'].flatMap((letter) => [letter.charCodeAt(0), 0]) };

const DAMAGED = 'Файл повреждён или это не документ Office';

const END = { signature: 0x06054b50, length: 22, longestComment: 0xffff };
const HEADER = { signature: 0x02014b50, length: 46 };
const LOCAL_HEADER_LENGTH = 30;
const STORED = 0;

/** Reads the files of a ZIP archive by path. Fails if it isn't one. */
export function readZip(file: Uint8Array<ArrayBuffer> | ArrayBuffer): Map<string, ZipEntry> {
  const bytes = file instanceof Uint8Array ? file : new Uint8Array(file);
  try {
    return readDirectory(bytes);
  } catch {
    if (isLocked(bytes)) throw new Error('Файл защищён паролем. Снимите пароль в программе, где файл создан, и откройте его снова');
    // The directory points to a place outside the file.
    throw new Error(DAMAGED);
  }
}

function isLocked(bytes: Uint8Array): boolean {
  if (bytes.length < 4 || new DataView(bytes.buffer, bytes.byteOffset).getUint32(0, true) !== LOCKED.signature) return false;
  for (let at = bytes.indexOf(LOCKED.name[0]); at >= 0; at = bytes.indexOf(LOCKED.name[0], at + 1))
    if (LOCKED.name.every((byte, i) => bytes[at + i] === byte)) return true;
  return false;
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
    const packed = view.getUint32(at + 20, true);
    const nameLength = view.getUint16(at + 28, true);
    const otherLengths = view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
    const local = view.getUint32(at + 42, true);
    const name = new Uint8Array(view.buffer, view.byteOffset + at + HEADER.length, nameLength);
    // The lengths in the local header may differ from those in the directory.
    const start = local + LOCAL_HEADER_LENGTH + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    const data = bytes.subarray(start, start + packed);
    entries.set(decode(name), {
      ...entry(method === STORED ? async () => data : () => unpack(data)),
      method,
      crc: view.getUint32(at + 16, true),
      size: view.getUint32(at + 24, true),
      data,
    });
    at += HEADER.length + nameLength + otherLengths;
  }
  return entries;
}

/** The record that says where the directory is. Only a comment may follow it. */
function findEnd(view: DataView): number {
  const last = view.byteLength - END.length;
  const first = Math.max(0, last - END.longestComment);
  for (let at = last; at >= first; at--) if (view.getUint32(at, true) === END.signature) return at;
  throw new Error(DAMAGED);
}

function entry(read: () => Promise<Uint8Array<ArrayBuffer>>): Pick<ZipEntry, 'bytes' | 'text'> {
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
