/** Writes Opus packets into an Ogg file. It consists of pages with a checksum and the number of samples so far. */

const PACKET = 960;
/** One second for each page, so that players can seek. */
const PACKETS = 50;

const CHECKS = Uint32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte << 24;
  for (let bit = 0; bit < 8; bit++) sum = (sum << 1) ^ (sum < 0 ? 0x04c11db7 : 0);
  return sum;
});

const checksum = (bytes) => bytes.reduce((sum, byte) => (sum << 8) ^ CHECKS[(sum >>> 24) ^ byte], 0) >>> 0;

/** The length of a packet in bytes of 255, ended by a smaller one. */
const lacing = ({ length }) => [...new Array(Math.floor(length / 255)).fill(255), length % 255];

function page(packets, number, samples, kind) {
  const lengths = packets.flatMap(lacing);
  const bytes = new Uint8Array([...new Array(27).fill(0), ...lengths, ...packets.flatMap((packet) => [...packet])]);
  const view = new DataView(bytes.buffer);
  bytes.set(new TextEncoder().encode('OggS'));
  bytes[5] = kind;
  view.setBigUint64(6, BigInt(samples), true);
  view.setUint32(14, 1, true);
  view.setUint32(18, number, true);
  bytes[26] = lengths.length;
  view.setUint32(22, checksum(bytes), true);
  return bytes;
}

function tags(names) {
  const text = (words) => {
    const bytes = new TextEncoder().encode(words);
    return [...new Uint8Array(new Uint32Array([bytes.length]).buffer), ...bytes];
  };
  const lines = Object.entries(names).map(([name, value]) => text(`${name}=${value}`));
  return new Uint8Array([...new TextEncoder().encode('OpusTags'), ...text('Vantiro'), lines.length, 0, 0, 0, ...lines.flat()]);
}

export function ogg(head, packets, samples, names) {
  const [first, last] = [2, 4];
  // Players skip so many samples at the start.
  const skipped = new DataView(head.buffer).getUint16(10, true);
  const pages = [page([head], 0, 0, first), page([tags(names)], 1, 0, 0)];
  for (let at = 0; at < packets.length; at += PACKETS) {
    const ends = at + PACKETS >= packets.length;
    const until = ends ? skipped + samples : (at + PACKETS) * PACKET;
    pages.push(page(packets.slice(at, at + PACKETS), pages.length, until, ends ? last : 0));
  }
  const bytes = new Uint8Array(pages.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const one of pages) {
    bytes.set(one, at);
    at += one.length;
  }
  return bytes;
}
