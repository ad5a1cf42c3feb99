/*
 * Builds small photos, films and GIFs byte by byte, puts the same place text into their notes, and
 * checks that `withoutNotes` removes it while the picture looks the same. Photos start as a canvas
 * drawing, red on the left and blue on the right, into which the helpers splice EXIF, XMP and
 * other notes. `look` has the browser decode the result, so its size and end colours show whether
 * the orientation survived.
 */
import { expect, test } from 'vitest';
import { isMoving, withoutNotes } from './cameranotes';

const PLACE = '55.7558N 37.6173E';

const ascii = (text: string): number[] => [...text].map((sign) => sign.charCodeAt(0));
const u32 = (value: number): number[] => [value >>> 24, (value >> 16) & 255, (value >> 8) & 255, value & 255];

/** The EXIF data of a phone held upright: it says "turn the picture", and holds a place. */
const EXIF = [77, 77, 0, 42, ...u32(8), 0, 1, 1, 18, 0, 3, ...u32(1), 0, 6, 0, 0, ...u32(0), ...ascii(PLACE)];

const XMP = ascii(`http://ns.adobe.com/xap/1.0/\0<exif:GPSLatitude>${PLACE}`);

async function drawn(type: string): Promise<number[]> {
  const canvas = new OffscreenCanvas(40, 20);
  const pen = canvas.getContext('2d', { alpha: false })!;
  pen.fillStyle = '#f00';
  pen.fillRect(0, 0, 20, 20);
  pen.fillStyle = '#00f';
  pen.fillRect(20, 0, 20, 20);
  return [...new Uint8Array(await (await canvas.convertToBlob({ type, quality: 0.9 })).arrayBuffer())];
}

/**
 * The length counts its own two bytes but not the marker: three bytes of content give 5.
 */
const segment = (kind: number, content: number[]): number[] => [
  0xff,
  kind,
  (content.length + 2) >> 8,
  (content.length + 2) & 255,
  ...content,
];

async function photo(): Promise<number[]> {
  // Drops the two-byte start marker, because the notes have to stand between it and the rest.
  const [, , ...rest] = await drawn('image/jpeg');
  const notes = [
    segment(0xe1, [...ascii('Exif\0\0'), ...EXIF]),
    segment(0xe1, XMP),
    segment(0xed, ascii(`Photoshop 3.0\0${PLACE}`)),
    segment(0xe5, ascii(`Maker ${PLACE}`)),
    segment(0xfe, ascii(PLACE)),
  ].flat();
  // Phones append a second picture with the same notes.
  return [0xff, 0xd8, ...notes, ...rest, 0xff, 0xd8, ...notes, ...rest];
}

async function png(): Promise<number[]> {
  const bytes = await drawn('image/png');
  // Browsers skip chunks with a wrong checksum, but other programs read them.
  const chunk = (name: string, content: number[]) => [...u32(content.length), ...ascii(name), ...content, ...u32(0)];
  const notes = [...chunk('eXIf', EXIF), ...chunk('iTXt', XMP), ...chunk('tEXt', ascii(`Place\0${PLACE}`))];
  // The signature takes 8 bytes and the IHDR chunk 25, so the notes go in at 33, right behind the
  // header. The last copy of the place lies behind the end of the picture.
  return [...bytes.slice(0, 33), ...notes, ...bytes.slice(33), ...ascii(PLACE)];
}

async function webp(): Promise<number[]> {
  const bytes = await drawn('image/webp');
  const little = (value: number) => u32(value).reverse();
  // RIFF lengths are little-endian and leave out the padding. The EXIF data has 26 + 17 = 43
  // bytes, so it gets a zero byte to end on an even offset.
  const chunk = (name: string, content: number[]) => [
    ...ascii(name),
    ...little(content.length),
    ...content,
    ...(content.length % 2 ? [0] : []),
  ];
  // Not every browser writes the VP8X header.
  const hasHeader = bytes[15] === ascii('X')[0];
  // VP8X stores width and height less one: 39 and 19 for a picture of 40×20.
  const header = hasHeader ? bytes.slice(12, 30) : chunk('VP8X', [0, 0, 0, 0, 39, 0, 0, 19, 0, 0]);
  // Byte 8 of the chunk holds its flags; these two announce EXIF and XMP.
  header[8] |= 8 | 4;
  const picture = bytes.slice(hasHeader ? 30 : 12);
  const parts = [...ascii('WEBP'), ...header, ...picture, ...chunk('EXIF', EXIF), ...chunk('XMP ', XMP)];
  return [...ascii('RIFF'), ...little(parts.length), ...parts];
}

/** The size of a picture, and the colours at its ends. Turned upright, the red end is at the top. */
async function look(file: Blob): Promise<string> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  await image.decode();
  const { naturalWidth: w, naturalHeight: h } = image;
  const pen = new OffscreenCanvas(w, h).getContext('2d')!;
  pen.drawImage(image, 0, 0);
  // Lossy formats shift the colours, so the red channel is only compared with the middle of its
  // range.
  const at = (x: number, y: number) => (pen.getImageData(x, y, 1, 1).data[0] > 128 ? 'red' : 'blue');
  return `${w}×${h} ${at(2, 2)} ${at(w - 3, h - 3)}`;
}

test.each([
  ['image/jpeg', photo, '20×40 red blue'],
  ['image/png', png, '20×40 red blue'],
  ['image/webp', webp, undefined],
] as const)('%s goes out without the place, and stands as it did', async (type, make, upright) => {
  const bytes = new Uint8Array(await make());
  const file = new Blob([bytes], { type });
  // Without this check, a builder that forgot the notes would let the next one pass.
  expect(await file.text()).toContain(PLACE);
  const clean = await withoutNotes(file);
  expect(await clean.text()).not.toContain(PLACE);
  expect(clean.type).toBe(type);
  // For WebP nothing fixed is expected: the cleaned file must look as this browser shows the
  // original.
  expect(await look(clean)).toBe(upright ?? (await look(file)));
  // A second pass finds only the short orientation note, and writes it again at the same length.
  expect((await withoutNotes(clean)).size).toBe(clean.size);
});

test('a film loses its notes, and everything else stays in its place', async () => {
  const box = (name: string, ...content: number[][]) => [...u32(content.flat().length + 8), ...ascii(name), ...content.flat()];
  const film = (notes: (name: string) => number[]) =>
    [
      box('ftyp', ascii('isom')),
      box('moov', box('mvhd', [1, 2, 3]), box('trak', box('tkhd', [4]), notes('meta')), notes('udta')),
      notes('uuid'),
      box('mdat', ascii('frames')),
    ].flat();
  const file = new Blob([new Uint8Array(film((name) => box(name, ascii(PLACE))))], { type: 'video/mp4' });
  const clean = await withoutNotes(file);
  // Each note becomes a `free` box of equal length filled with zeros. Films refer to their frames
  // by position in the file, so `mdat` must not move.
  const empty = film(() => box('free', Array(PLACE.length).fill(0)));
  expect([...new Uint8Array(await clean.arrayBuffer())]).toEqual(empty);
});

test('a GIF loses its notes, and goes on repeating', async () => {
  // An extension is a run of blocks, each behind its length, closed by a zero. A block therefore
  // holds at most 255 bytes.
  const part = (kind: number, ...blocks: number[][]) => [0x21, kind, ...blocks.flatMap((block) => [block.length, ...block]), 0];
  const head = [...ascii('GIF89a'), 1, 0, 1, 0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const repeats = part(0xff, ascii('NETSCAPE2.0'), [1, 0, 0]);
  const picture = [...part(0xf9, [1, 0, 0, 0]), 0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0];
  const notes = [...part(0xfe, ascii(PLACE)), ...part(0xff, ascii('XMP DataXMP'), XMP)];
  // The notes stand on both sides of the picture, and the place once more behind the 0x3b that
  // ends the file.
  const file = new Blob([new Uint8Array([...head, ...repeats, ...notes, ...picture, ...notes, 0x3b, ...ascii(PLACE)])], {
    type: 'image/gif',
  });
  const clean = await withoutNotes(file);
  expect([...new Uint8Array(await clean.arrayBuffer())]).toEqual([...head, ...repeats, ...picture, 0x3b]);
  expect(await look(clean)).toContain('1×1');
});

test('a WebP that moves is told from one that stands', async () => {
  const still = await webp();
  // Byte 20 holds the VP8X flags, where 2 means animation. The ANIM chunk goes in at 30, where
  // that header ends. The RIFF length stays as it was, since `isMoving` doesn't read it.
  const moving = still.with(20, 2).toSpliced(30, 0, ...ascii('ANIM'), 6, 0, 0, 0, 0, 0, 0, 0, 0, 0);
  expect([await isMoving(new Blob([new Uint8Array(still)])), await isMoving(new Blob([new Uint8Array(moving)]))]).toEqual([false, true]);
});

test.each(['image/jpeg', 'image/png', 'image/webp', 'image/gif', 'video/mp4', 'text/plain'])(
  'a damaged file called %s passes',
  async (type) => {
    // Each of these is tried under each type, so content and type mostly disagree. They break off
    // early: nothing at all, half a marker, or a signature with no chunks behind it.
    for (const bytes of [[], [0xff, 0xd8, 0xff], ascii('\x89PNG\r\n\x1a\n'), ascii('RIFF....WEBP'), ascii('GIF89a'), [0, 0, 0, 1, 1]]) {
      const file = new Blob([new Uint8Array(bytes)], { type });
      expect((await withoutNotes(file)).size).toBe(file.size);
    }
  },
);
