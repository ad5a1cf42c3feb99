/*
 * Runs prepareFile on real pictures and on a few raw bytes. The first test paints a red rectangle,
 * converts it and reads the pixels back to find where it landed. The second checks which files
 * pass through untouched and which are refused. Both need an environment with OffscreenCanvas and
 * createImageBitmap.
 */
import { expect, test } from 'vitest';
import type { PackType } from '#common/types';
import { prepareFile } from './preparefile';

/**
 * The blob is a PNG, the default of convertToBlob, whatever the name says, and the File gets no
 * type. So 'photo.JPG' holds PNG bytes and only its name can steer the code.
 */
async function drawing(name: string, w: number, h: number): Promise<File> {
  const canvas = new OffscreenCanvas(w, h);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#f00';
  pen.fillRect(0, 0, w, h);
  return new File([await canvas.convertToBlob()], name);
}

/** The edges of the painted part (left, top, right, bottom), and the side of the whole picture. */
async function painted(blob: Blob): Promise<number[]> {
  const picture = await createImageBitmap(blob);
  const { width, height } = picture;
  const pen = new OffscreenCanvas(width, height).getContext('2d')!;
  pen.drawImage(picture, 0, 0);
  const { data } = pen.getImageData(0, 0, width, height);
  // Pixel i has its alpha at i * 4 + 3. The halfway limit leaves out faint edges that come from
  // scaling or lossy encoding.
  const seen = Array.from({ length: width * height }, (_, i) => i).filter((i) => data[i * 4 + 3] > 127);
  const [xs, ys] = [seen.map((i) => i % width), seen.map((i) => Math.floor(i / width))];
  // Reduced pair by pair, because spreading 512 × 256 = 131072 numbers into Math.min could
  // overflow the stack.
  const least = (list: number[]) => list.reduce((a, b) => Math.min(a, b));
  // The 1 makes the right and bottom edges exclusive: pixels 25 to 74 give 25 and 75.
  const most = (list: number[]) => list.reduce((a, b) => Math.max(a, b)) + 1;
  return [least(xs), least(ys), most(xs), most(ys), width];
}

// 1024 × 512 shrinks by half to 512 × 256, which leaves (512 − 256) / 2 = 128 clear rows above and
// below. 50 × 50 isn't enlarged, so it starts at (100 − 50) / 2 = 25. Nothing stands before the
// dot in '.png', hence the name 'sticker'.
test.each<[string, number, number, PackType, string, number[]]>([
  ['photo.JPG', 1024, 512, 'stickers', 'photo.webp', [0, 128, 512, 384, 512]],
  ['.png', 50, 50, 'emoji', 'sticker.webp', [25, 25, 75, 75, 100]],
])('%s of %i × %i stands in the middle of a clear square', async (given, w, h, type, name, box) => {
  const ready = await prepareFile(await drawing(given, w, h), type);
  expect(ready.name).toBe(name);
  expect(await painted(ready.data)).toEqual(box);
});

test('what moves is sent as it is, and what is no picture is refused', async () => {
  const starts = { 'anim.GIF': [71, 73, 70, 56], 'clip.WEBM': [26, 69, 223, 163], 'fox.tgs': [31, 139] };
  for (const [name, bytes] of Object.entries(starts)) {
    const file = new File([new Uint8Array(bytes)], name);
    expect(await prepareFile(file, 'stickers')).toEqual({ data: file, name });
  }
  // The picture fails in createImageBitmap, the other two at the check of their first bytes; both
  // ways end in the same message.
  for (const name of ['a.png', 'a.gif', 'a.tgs'])
    await expect(prepareFile(new File(['x'], name), 'emoji')).rejects.toThrow('Эту картинку не удалось открыть');
});
