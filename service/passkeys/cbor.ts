/** Reads CBOR (RFC 8949), the binary format of authenticators. */
export type Cbor = number | string | Buffer | boolean | null | Cbor[] | Map<Cbor, Cbor>;

/** The first value in the bytes, and its length. */
export function readCbor(bytes: Buffer): { value: Cbor; length: number } {
  let at = 0;

  // An info below 24 is the number itself; 24, 25 and 26 say that it fills the next 1, 2 or 4
  // bytes. From 27 on it throws.
  const count = (info: number): number => {
    if (info < 24) return info;
    const size = 2 ** (info - 24);
    if (size > 4) throw new RangeError('Too long');
    at += size;
    return bytes.readUIntBE(at - size, size);
  };

  const read = (depth = 0): Cbor => {
    if (depth > 8) throw new RangeError('Too deep');
    const first = bytes.readUInt8(at++);
    // The top three bits are the kind and the low five the info: 0x58 gives kind 2 and info 24,
    // bytes whose length is in the next byte.
    const [kind, info] = [first >> 5, first & 31];
    if (kind === 7) return info === 21 ? true : info === 20 ? false : null;
    const number = count(info);
    if (kind === 0) return number;
    if (kind === 1) return -1 - number;
    if (kind === 2 || kind === 3) {
      const part = bytes.subarray(at, at + number);
      if (part.length < number) throw new RangeError('Cut off');
      at += number;
      return kind === 2 ? part : part.toString();
    }
    // Each item takes at least one byte, so a larger count can't be true. Without this a short
    // input could ask for billions of items.
    if (number > bytes.length) throw new RangeError('Cut off');
    if (kind === 4) return Array.from({ length: number }, () => read(depth + 1));
    if (kind === 5) return new Map(Array.from({ length: number }, (): [Cbor, Cbor] => [read(depth + 1), read(depth + 1)]));
    throw new TypeError('Unknown kind');
  };

  return { value: read(), length: at };
}
