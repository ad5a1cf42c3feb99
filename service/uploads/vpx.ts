import type { Size } from '#common/pictures';

/** Reads the size of single frames of VP8 and VP9, which may be far larger than the size that their file names. */

/** Reads a buffer bit by bit. */
class Bits {
  private at = 0;
  constructor(private readonly bytes: Buffer) {}

  /** A frame that breaks off goes on with zeros. */
  take(count: number): number {
    let value = 0;
    for (; count; count--, this.at++) value = value * 2 + (((this.bytes[this.at >> 3] ?? 0) >> (7 - (this.at & 7))) & 1);
    return value;
  }

  size(): Size {
    return { w: this.take(16) + 1, h: this.take(16) + 1 };
  }
}

/** The size of a VP8 frame. Only key frames have one. */
export function vp8Sizes(frame: Buffer): Size[] {
  const isKey = frame.length >= 10 && !(frame[0] & 1) && frame.readUIntBE(3, 3) === 0x9d012a;
  return isKey ? [{ w: frame.readUInt16LE(6) & 0x3fff, h: frame.readUInt16LE(8) & 0x3fff }] : [];
}

const SRGB = 7;

function skipColours(bits: Bits, profile: number): void {
  if (profile >= 2) bits.take(1);
  const sampled = profile === 1 || profile === 3;
  if (bits.take(3) !== SRGB) bits.take(sampled ? 4 : 1);
  else if (sampled) bits.take(1);
}

/** Every frame of VP9 may bring a new size, or take that of an earlier one. */
function vp9Frame(frame: Buffer): Size | undefined {
  const bits = new Bits(frame);
  bits.take(2);
  const profile = bits.take(1) + 2 * bits.take(1);
  if (profile === 3) bits.take(1);
  const isRepeated = bits.take(1);
  if (isRepeated) return undefined;
  const [isKey, isShown, isResilient] = [!bits.take(1), bits.take(1), bits.take(1)];
  const SYNC = 24;
  if (isKey) {
    bits.take(SYNC);
    skipColours(bits, profile);
    return bits.size();
  }
  const isAlone = isShown ? 0 : bits.take(1);
  if (!isResilient) bits.take(2);
  if (isAlone) {
    bits.take(SYNC);
    if (profile) skipColours(bits, profile);
    bits.take(8);
    return bits.size();
  }
  // The frames that it builds on: three numbers of three bits, each with a sign.
  bits.take(8 + 3 * 4);
  for (let reference = 0; reference < 3; reference++) if (bits.take(1)) return undefined;
  return bits.size();
}

/** The sizes of the frames in one block of VP9: hidden frames may stand before the visible one, with an index at the end. */
export function vp9Sizes(block: Buffer): Size[] {
  if (!block.length) return [];
  const mark = block.readUInt8(block.length - 1);
  const [count, width] = [(mark & 7) + 1, ((mark >> 3) & 3) + 1];
  const index = block.length - 2 - count * width;
  const frames: Buffer[] = [];
  if (mark >> 5 === 6 && index > 0 && block[index] === mark) {
    for (let at = 0, next = index + 1; next < block.length - 1; next += width) {
      const length = block.readUIntLE(next, width);
      if (length) frames.push(block.subarray(at, at + length));
      at += length;
    }
  } else frames.push(block);
  return frames.flatMap((frame) => vp9Frame(frame) ?? []);
}
