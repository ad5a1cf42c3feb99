export type Bytes = Uint8Array<ArrayBuffer>;

export const bytesOf = async (file: Blob): Promise<Bytes> => new Uint8Array(await file.arrayBuffer());

/** The four letters at this place, which name a part of a file. */
export const nameAt = (bytes: Bytes, at: number): string => String.fromCharCode(...bytes.subarray(at, at + 4));

const NOTES = /^(udta|meta|uuid)$/;

/** Blanks the notes in an MP4 or QuickTime film. They keep their room, since offsets in the file point behind them. */
export async function filmWithoutNotes(file: Blob): Promise<BlobPart[]> {
  const parts: BlobPart[] = [];
  for (let at = 0; at < file.size; ) {
    const { name, end } = boxAt(await bytesOf(file.slice(at, at + 16)), 0, file.size - at);
    const box = file.slice(at, at + end);
    if (name === 'moov' || NOTES.test(name)) {
      const bytes = await bytesOf(box);
      emptyNotes(bytes, 0, bytes.length);
      parts.push(bytes);
    } else parts.push(box);
    at += end;
  }
  return parts;
}

interface Box {
  name: string;
  /** Where the content begins. */
  content: number;
  end: number;
}

/** Reads the box at this place. A box without a size, or with an impossible one, reaches to the end. */
function boxAt(bytes: Bytes, at: number, most: number): Box {
  const view = new DataView(bytes.buffer);
  const has = (length: number) => at + length <= bytes.length;
  const short = has(8) ? view.getUint32(at) : 0;
  const isLarge = short === 1 && has(16);
  const size = isLarge ? Number(view.getBigUint64(at + 8)) : short;
  const content = at + (isLarge ? 16 : 8);
  return { name: nameAt(bytes, at + 4), content, end: at + size >= content ? Math.min(at + size, most) : most };
}

function emptyNotes(bytes: Bytes, from: number, to: number): void {
  for (let at = from; at < to; ) {
    const { name, content, end } = boxAt(bytes, at, to);
    if (NOTES.test(name)) {
      bytes.set(new TextEncoder().encode('free'), at + 4);
      bytes.fill(0, content, end);
    } else if (name === 'moov' || name === 'trak') emptyNotes(bytes, content, end);
    at = end;
  }
}
