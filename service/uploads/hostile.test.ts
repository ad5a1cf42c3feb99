import { deflateSync, gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { Message, UploadResult } from '#common/types';
import { groupOf, newcomer, type Person, service, useService } from '../testing';

useService();

async function put({ token }: Person, name: string, type: string, body: Buffer<ArrayBuffer>): Promise<UploadResult> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': type };
  return (await fetch(`${service.url}/api/upload?name=${encodeURIComponent(name)}`, { method: 'PUT', headers, body })).json();
}

const u32 = (...numbers: number[]) => {
  const bytes = Buffer.alloc(numbers.length * 4);
  numbers.forEach((number, at) => void bytes.writeUInt32BE(number, at * 4));
  return bytes;
};
const little = (...numbers: number[]) => u32(...numbers).swap32();
const SIDE = 30_000;
const png = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), u32(13), Buffer.from('IHDR'), u32(SIDE, SIDE), deflateSync('')]);
const notes = Buffer.concat([Buffer.from([0xff, 0xe2, 0xff, 0xff]), Buffer.alloc(0xfffd)]);
const frame = Buffer.from([0xff, 0xc0, 0, 11, 8, 0xea, 0x60, 0xea, 0x60, 1, 1, 0x11, 0]);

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
])('%s is no picture for anybody', async (_, name, type, body) => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  const { url, mime } = await put(anna, name, type, body);
  expect(mime).toBe('application/octet-stream');
  expect((await anna.ask('PATCH', '/api/me', { avatar: url })).status).toBe(400);
  const send = (type: string) => anna.ask('POST', `/api/chats/${id}/messages`, { type, media: { url } });
  expect([(await send('image')).status, (await send('file')).status]).toEqual([400, 200]);
});

test('no name hides that a file is a program', async () => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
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
    expect(media?.name).toMatch(/^[а-яa-z.]+$/i);
  }
});

test('an animation that unpacks without end stops nobody', async () => {
  const anna = await newcomer();
  const { url } = await put(anna, 'a.tgs', '', gzipSync(Buffer.alloc(120 * 1024 * 1024, 32)));
  expect((await fetch(`${service.url}${url}?json=1`)).status).toBe(400);
});
