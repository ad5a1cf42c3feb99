/*
 * Uploads files built byte by byte and checks which type the service reports and what it then lets
 * people do with them. The builders write little more than the headers that tell a size, so a few
 * bytes can claim a huge picture. A picture or film that fails the checks is still stored, but as
 * `application/octet-stream`, to be sent only as a plain file. Other tests cover names of
 * programs, stricter limits for avatars and stickers, and animations that grow when unpacked.
 */
import { deflateSync, gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { Message, UploadResult } from '#common/types';
import { groupOf, newcomer, type Person, service, useService } from '../testing';

useService();

async function put({ token }: Person, name: string, type: string, body: Buffer<ArrayBuffer>): Promise<UploadResult> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': type };
  return (await fetch(`${service.url}/api/upload?name=${encodeURIComponent(name)}`, { method: 'PUT', headers, body })).json();
}

/**
 * Big-endian numbers of four bytes each, as PNG and MP4 have them.
 */
const u32 = (...numbers: number[]) => {
  const bytes = Buffer.alloc(numbers.length * 4);
  numbers.forEach((number, at) => void bytes.writeUInt32BE(number, at * 4));
  return bytes;
};
/**
 * The same numbers with the bytes of each reversed, for BMP and ICO: 22 becomes 16 00 00 00 in
 * hex.
 */
const little = (...numbers: number[]) => u32(...numbers).swap32();
const SIDE = 30_000;
const png = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), u32(13), Buffer.from('IHDR'), u32(SIDE, SIDE), deflateSync('')]);
/**
 * A JPEG segment of the greatest length: 0xffff counts its own two bytes, so 0xfffd follow. Eight
 * of these put the frame more than 512 KB into the file.
 */
const notes = Buffer.concat([Buffer.from([0xff, 0xe2, 0xff, 0xff]), Buffer.alloc(0xfffd)]);
/**
 * A JPEG frame header. After the length of 11 and the 8 bits per sample come height and width,
 * 0xea60 or 60,000 each.
 */
const frame = Buffer.from([0xff, 0xc0, 0, 11, 8, 0xea, 0x60, 0xea, 0x60, 1, 1, 0x11, 0]);

/**
 * Only 9 × 9, so a file with this frame can't be refused for its size, only for the parts before
 * it.
 */
const small = Buffer.from([0xff, 0xc0, 0, 11, 8, 0, 9, 0, 9, 1, 1, 0x11, 0]);

/**
 * The screen is 1 × 1, and only the frame has the given side, low byte first: 30,000 is 0x7530,
 * written as 0x30, 0x75.
 */
const gif = (side: number) => {
  const frame = Buffer.from([0x2c, 0, 0, 0, 0, side & 255, side >> 8, side & 255, side >> 8, 0, 2, 1, 0, 0, 0x3b]);
  return Buffer.concat([Buffer.from('GIF89a\x01\0\x01\0\0\0\0', 'latin1'), frame]);
};

// Some rows depend on exact bytes. The BMP has a negative height, which means rows from top to
// bottom, so its sign must be ignored. The icon's picture starts at byte 22, after 6 bytes of
// header and 16 of entry. The 80,000 bytes of empty JPEG parts are 20,000 parts of four bytes.
test.each([
  ['a drawing', 'a.svg', 'image/svg+xml', Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>')],
  ['a drawing in capitals', 'a.png', 'IMAGE/SVG+XML', Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>')],
  ['a PNG of a gigapixel', 'a.png', 'image/png', png],
  [
    'a JPEG that hides its size behind long notes',
    'a.jpg',
    'image/jpeg',
    Buffer.concat([Buffer.from([0xff, 0xd8]), ...Array(8).fill(notes), frame]),
  ],
  ['a BMP', 'a.bmp', 'image/bmp', Buffer.concat([Buffer.from('BM'), Buffer.alloc(16), little(SIDE, -SIDE >>> 0)])],
  [
    'an icon with a large picture in it',
    'a.ico',
    'image/x-icon',
    Buffer.concat([Buffer.from([0, 0, 1, 0, 1, 0]), Buffer.alloc(12), little(22), png]),
  ],
  [
    'an AVIF called a PNG',
    'a.png',
    'image/png',
    Buffer.concat([u32(24), Buffer.from('ftypavif'), Buffer.alloc(12), Buffer.from('ispe'), u32(0, SIDE, SIDE)]),
  ],
  ['a GIF whose frame is larger than its screen', 'a.gif', 'image/gif', gif(SIDE)],
  [
    'a JPEG with signs between its parts',
    'a.jpg',
    'image/jpeg',
    Buffer.concat([Buffer.from([0xff, 0xd8, 0, 0xff, 0xff]), frame.subarray(1)]),
  ],
  [
    'a JPEG of thousands of empty parts, which take long to read',
    'a.jpg',
    'image/jpeg',
    Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(80_000, Buffer.from([0xff, 0xe1, 0, 2])), small]),
  ],
  ['what only says that it is a picture', 'a.png', 'image/png', Buffer.from('Привет')],
])('%s is no picture for anybody', async (_, name, type, body) => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  const { url, mime } = await put(anna, name, type, body);
  expect(mime).toBe('application/octet-stream');
  expect((await anna.ask('PATCH', '/api/me', { avatar: url })).status).toBe(400);
  const send = (type: string) => anna.ask('POST', `/api/chats/${id}/messages`, { type, media: { url } });
  // The same upload is refused as an image and accepted as a file.
  expect([(await send('image')).status, (await send('file')).status]).toEqual([400, 200]);
});

test('no name hides that a file is a program', async () => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  // After the ending come a space, a dot, a blank Braille sign or a sign of no width. U+202E turns
  // the direction of writing, so that `gpj.exe` is shown as `exe.jpg`.
  for (const name of [
    'игра.exe',
    'игра.EXE ',
    'игра.exe.',
    'игра.exe\u2800',
    'игра.exe\u200b',
    'фото\u202egpj.exe',
    'смета.url',
    'образ.iso',
  ]) {
    const file = await put(anna, name, 'application/pdf', Buffer.from('MZ'));
    const { media } = await anna.post<Message<'file'>>(`/api/chats/${id}/messages`, { type: 'file', media: file });
    expect([name, media]).toEqual([name, expect.objectContaining({ warn: expect.any(String) })]);
    // Only letters and dots may be left, so the invisible signs are gone from the name that others
    // see.
    expect(media?.name).toMatch(/^[а-яa-z.]+$/i);
  }
});

test('a film has a size that can be drawn, or is a file', async () => {
  const anna = await newcomer();
  // A WebM element with its length in two bytes. The bit 0x40 says so and leaves 14 bits, so the
  // content must stay below 16,383 bytes: 300 becomes 0x41, 0x2c.
  const element = (name: string, ...inside: Buffer[]) => {
    const all = Buffer.concat(inside);
    return Buffer.concat([Buffer.from(name, 'hex'), Buffer.from([0x40 | (all.length >> 8), all.length & 255]), all]);
  };
  const webm = (side: number, before = Buffer.alloc(0)) => {
    const number = Buffer.from([side >> 8, side & 255]);
    const tracks = element('1654ae6b', element('ae', element('e0', element('b0', number), element('ba', number))));
    // The segment has a length of all ones, which means unknown, so a reader has to step into it
    // to find the tracks.
    return Buffer.concat([element('1a45dfa3'), Buffer.from('1853806701ffffffffffffff', 'hex'), before, tracks]);
  };
  // The length of an MP4 box includes its own header of 8 bytes.
  const box = (kind: string, ...inside: Buffer[]) => {
    const all = Buffer.concat(inside);
    return Buffer.concat([u32(all.length + 8), Buffer.from(kind), all]);
  };
  const mp4 = (side: number, before = Buffer.alloc(0)) => {
    const size = Buffer.from([side >> 8, side & 255, side >> 8, side & 255]);
    // Width and height belong at bytes 32 and 34 of the box: 8 of header and 24 of zeros come
    // first.
    const entry = box('avc1', Buffer.alloc(24), size, Buffer.alloc(50));
    const table = box('stbl', box('stsd', Buffer.alloc(8), entry));
    return Buffer.concat([
      box('ftyp'),
      before,
      box('mdat', Buffer.alloc(300_000)),
      box('moov', box('trak', box('mdia', box('minf', table)))),
    ]);
  };
  const filler = element('ec', Buffer.alloc(16_000));
  /** A WebM whose header says 100 × 100, with one key frame of VP8 in another size. */
  const grown = (side: number) => {
    const number = Buffer.from([0, 100]);
    const video = element('e0', element('b0', number), element('ba', number));
    const track = element('ae', element('d7', Buffer.from([1])), element('86', Buffer.from('V_VP8')), video);
    // Track 1, two bytes of time and one of flags, then the VP8 frame: a tag of three bytes, the
    // start code 9d 01 2a, and width and height with the low byte first.
    const frame = Buffer.from([0x81, 0, 0, 0x80, 0x10, 0, 0, 0x9d, 1, 0x2a, side & 255, side >> 8, side & 255, side >> 8]);
    const begin = Buffer.concat([element('1a45dfa3'), Buffer.from('1853806701ffffffffffffff', 'hex')]);
    return Buffer.concat([begin, element('1654ae6b', track), element('1f43b675', element('a3', frame))]);
  };
  // The film with 20,000 empty `free` boxes has a fitting size and is refused for their number.
  // The length of each film is compared with itself only to tell rows of the same name apart in a
  // failure.
  for (const [name, type, film, mime] of [
    ['a.webm', 'video/webm', webm(1920), 'video/webm'],
    ['a.webm', 'video/webm', webm(12_000), 'application/octet-stream'],
    ['a.webm', 'video/webm', webm(12_000, Buffer.concat(Array(30).fill(filler))), 'application/octet-stream'],
    ['a.webm', 'video/webm', grown(1920), 'video/webm'],
    ['a.webm', 'video/webm', grown(12_000), 'application/octet-stream'],
    ['a.mp4', 'video/mp4', mp4(1920), 'video/mp4'],
    ['a.mp4', 'video/mp4', mp4(12_000), 'application/octet-stream'],
    ['a.mp4', 'video/mp4', mp4(1920, Buffer.concat(Array(20_000).fill(box('free')))), 'application/octet-stream'],
    ['a.mp4', 'video/mp4', Buffer.from('film'), 'application/octet-stream'],
  ] as const)
    expect([name, film.length, (await put(anna, name, type, film)).mime]).toEqual([name, film.length, mime]);
});

test('what shows in every list is small', async () => {
  const anna = await newcomer();
  // A side of 5000 is fine for a picture in a conversation, but too large for an avatar or
  // sticker.
  const { url, mime } = await put(anna, 'a.gif', 'image/gif', gif(5000));
  expect(mime).toBe('image/gif');
  expect((await anna.ask('PATCH', '/api/me', { avatar: url })).status).toBe(413);
  const { id } = await anna.post<{ id: number }>('/api/stickers/packs', { title: 'Мои' });
  expect((await anna.ask('POST', `/api/stickers/packs/${id}/stickers`, { url })).status).toBe(400);
});

test('an animation that unpacks without end, or into millions of objects, stops nobody', async () => {
  const anna = await newcomer();
  // The first is 120 MB of spaces, which pack very small. The second is valid JSON of only 6 MB,
  // but with two million objects.
  for (const text of [Buffer.alloc(120 * 1024 * 1024, 32), `[${'{},'.repeat(2_000_000)}0]`]) {
    const { url } = await put(anna, 'a.tgs', '', gzipSync(text));
    expect((await fetch(`${service.url}${url}?json=1`)).status).toBe(400);
  }
});
