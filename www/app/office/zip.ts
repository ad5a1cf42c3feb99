import { type AsyncZippable, zip } from 'fflate';

/** A file inside a container. Nothing is unpacked before it is asked for, and then only once. */
export interface ZipEntry {
  bytes(): Promise<Uint8Array<ArrayBuffer>>;
  text(): Promise<string>;
}

const DAMAGED = 'Файл повреждён или это не документ Office';

/** What the files of one container may unpack to. A few kilobytes can hold gigabytes of zeros. */
const MOST_BYTES = 256 * 1024 * 1024;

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

/** Unpacks a bare DEFLATE stream (RFC 1951). Fails if it is broken or gives more bytes than allowed. */
export async function inflateRaw(data: Uint8Array<ArrayBuffer>, most = MOST_BYTES): Promise<Uint8Array<ArrayBuffer>> {
  const reader = inSlices(data).pipeThrough(new DecompressionStream('deflate-raw')).getReader();
  const parts: Uint8Array[] = [];
  let length = 0;
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    parts.push(part.value);
    length += part.value.length;
    if (length > most) {
      await reader.cancel();
      throw new Error('Файл слишком большой');
    }
  }
  return joined(parts, length);
}

/** A slice at a time, so that a small file that unpacks to gigabytes is noticed early. */
function inSlices(data: Uint8Array<ArrayBuffer>): ReadableStream<Uint8Array<ArrayBuffer>> {
  const size = 16 * 1024;
  let at = 0;
  return new ReadableStream({
    pull(controller) {
      if (at < data.length) controller.enqueue(data.subarray(at, (at += size)));
      else controller.close();
    },
  });
}

function joined(parts: Uint8Array[], length: number): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(length);
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

/** Packs texts and bytes under their paths, in the given order. */
export function writeZip(entries: [path: string, content: string | Uint8Array][], mime: string): Promise<Blob> {
  const files: AsyncZippable = {};
  for (const [path, content] of entries) {
    // What isn't text are pictures, which are packed already.
    files[path] = typeof content === 'string' ? new TextEncoder().encode(content) : [content, { level: 0 }];
  }
  return new Promise((done, fail) => {
    zip(files, { level: 6 }, (error, bytes) => (error ? fail(error) : done(new Blob([bytes], { type: mime }))));
  });
}
