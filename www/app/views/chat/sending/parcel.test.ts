/*
 * Runs prepare on a tiny handmade MP4 and looks for the place in the resulting bytes.
 */
import { expect, test } from 'vitest';
import { type Parcel, prepare } from './parcel';

/**
 * The box sizes below count these 18 characters: 8 + 18 = 26 (0x1a) for udta, 8 + 26 = 34 (0x22)
 * for moov.
 */
const PLACE = '+55.7558+037.6173/';

test('a film goes out without the place where it was taken, unless it is sent as a file', async () => {
  const notes = `\0\0\0\x1a${`udta${PLACE}`}`;
  const blob = new Blob([`\0\0\0\x22moov${notes}`], { type: 'video/mp4' });
  const sent = async (type: Parcel['type']) => {
    const parcel = { type, caption: '', price: 0, files: [{ blob, name: 'a.mp4', media: {} }], extra: {} };
    const [file] = await prepare(parcel, new AbortController().signal);
    return file.blob.text();
  };
  expect(await sent('file')).toContain(PLACE);
  for (const type of ['video', 'album'] as const) expect(await sent(type)).not.toContain(PLACE);
});
