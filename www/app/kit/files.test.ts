/*
 * Runs the picture and video helpers on files that are mostly drawn on the spot, so that size,
 * type and colours are known beforehand. The real codecs of the browser do the work, which is why
 * the tests compare dimensions, rough colours and which file is smaller rather than exact bytes.
 */
import { expect, test } from 'vitest';
import { asSeen, compressImage, pickFiles, videoMeta } from './files';
import { $ } from './html';

/**
 * Quality 1 makes JPEG files large, so compressing them again has something to gain.
 */
const draw = (w: number, h: number, type: string, paint: (pen: OffscreenCanvasRenderingContext2D) => void): Promise<Blob> => {
  const canvas = new OffscreenCanvas(w, h);
  paint(canvas.getContext('2d')!);
  return canvas.convertToBlob({ type, quality: 1 });
};

/**
 * Thousands of overlapping patches make a picture that compresses badly. Everything follows from
 * `i`, so each run draws the same.
 */
const noise = (pen: OffscreenCanvasRenderingContext2D) => {
  for (let i = 0; i < 4000; i++) {
    pen.fillStyle = `hsl(${i * 7} 80% ${20 + (i % 60)}%)`;
    pen.fillRect((i * 97) % pen.canvas.width, (i * 61) % pen.canvas.height, 40, 30);
  }
};

/**
 * `x` and `y` are fractions of the width and height. Each channel is rounded to 0 or 1, so red
 * reads "100" even if JPEG has shifted it a little.
 */
const colourAt = async (picture: Blob, x: number, y: number): Promise<string> => {
  const bitmap = await createImageBitmap(picture);
  const pen = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
  pen.drawImage(bitmap, 0, 0);
  const [red, green, blue] = pen.getImageData(x * bitmap.width, y * bitmap.height, 1, 1).data;
  return [red, green, blue].map((value) => Math.round(value / 255)).join('');
};

test('a large photo shrinks to the longer side', async () => {
  const photo = await draw(2400, 1800, 'image/jpeg', noise);
  const { blob, w, h } = await compressImage(photo);
  // The factor is the larger of 1920 / 2400 = 0.8 and 1080 / 1800 = 0.6.
  expect([w, h, blob.type]).toEqual([1920, 1440, 'image/jpeg']);
  expect(blob.size).toBeLessThan(photo.size);
});

test('of a screenshot of a whole page the width counts', async () => {
  const page = await draw(270, 1800, 'image/png', noise);
  expect(await compressImage(page, 480)).toMatchObject({ w: 270, h: 1800 });
  // The short side may have 240 × 9 / 16 = 135 pixels, so the factor is 135 / 270 = 0.5. By the
  // long side it would be 240 / 1800, and the strip would be 36 pixels wide.
  expect(await compressImage(page, 240)).toMatchObject({ w: 135, h: 900 });
});

test("a photo that the browser can't show goes as a file, and the user learns it", async () => {
  const photo = new File([await draw(4, 3, 'image/png', noise)], 'a.png', { type: 'image/png' });
  // It has no type, so only the ending of its name marks it as a photo.
  const phones = new File(['ftypheic'], 'IMG_1.HEIC');
  const text = new File(['нет'], 'b.txt', { type: 'text/plain' });
  const [first, second, third] = await asSeen([photo, phones, text]);
  expect([first, third, second.type, second.name]).toEqual([photo, text, '', 'IMG_1.HEIC']);
  expect($('.toast')!.textContent).toContain('«IMG_1.HEIC» уйдёт файлом');
});

test('a photo of which the end is missing and a drawing are sent as they look', async () => {
  const photo = await draw(400, 300, 'image/jpeg', noise);
  // Half the bytes still hold the size. The result has to be 400 × 300 and not the 0 × 0 of a
  // picture that can't be opened.
  const half = photo.slice(0, photo.size / 2, 'image/jpeg');
  const drawing = new Blob(
    [`<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><path fill="red" d="M0 0h40v30H0z"/>${' '.repeat(2000)}</svg>`],
    { type: 'image/svg+xml' },
  );
  expect(await compressImage(half)).toMatchObject({ w: 400, h: 300 });
  const { blob, w, h } = await compressImage(drawing);
  expect([w, h, blob.type, await colourAt(blob, 0.5, 0.5)]).toEqual([40, 30, 'image/jpeg', '100']);
});

test('a photo taken sideways stands upright', async () => {
  const photo = await draw(400, 200, 'image/jpeg', (pen) => {
    noise(pen);
    pen.fillStyle = '#f00';
    pen.fillRect(0, 0, 100, 200);
    pen.fillStyle = '#00f';
    pen.fillRect(300, 0, 100, 200);
  });
  // An EXIF orientation of 6: the top of the scene is at the right edge.
  const exif = [
    0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0,
  ];
  // The first two bytes mark the start of a JPEG, so the segment has to go right behind them.
  const turned = new Blob([photo.slice(0, 2), new Uint8Array(exif), photo.slice(2)], { type: 'image/jpeg' });
  const { blob, w, h } = await compressImage(turned, 200);
  // Upright, the picture is 200 × 400. The factor is 112.5 / 200 = 0.5625, which gives 112.5,
  // rounded to 113, and 225.
  expect([w, h]).toEqual([113, 225]);
  expect(blob).not.toBe(turned);
  // The red strip, stored at the left, has to be at the top and the blue one at the bottom.
  expect([await colourAt(blob, 0.5, 0.1), await colourAt(blob, 0.5, 0.9)]).toEqual(['100', '001']);
});

test('what is transparent becomes white', async () => {
  const speckled = await draw(300, 300, 'image/png', (pen) => {
    const pixels = pen.createImageData(300, 300);
    // 65536 bytes is the most that one call may fill. They cover about 55 of the 300 rows and make
    // the PNG large, so that the JPEG is chosen. The rest stays transparent, and the colour is
    // taken there, at row 270.
    crypto.getRandomValues(new Uint8Array(pixels.data.buffer, 0, 65536));
    pen.putImageData(pixels, 0, 0);
  });
  const { blob } = await compressImage(speckled);
  expect(blob.type).toBe('image/jpeg');
  expect(await colourAt(blob, 0.5, 0.9)).toBe('111');
});

test('files that gain nothing pass as they are', async () => {
  const flat = await draw(300, 200, 'image/png', (pen) => pen.fillRect(0, 0, 300, 200));
  const gif = new Blob(
    [Uint8Array.from(atob('R0lGODlhAgADAIAAAAAAAP///yH5BAAAAAAALAAAAAACAAMAAAIChF8AOw=='), (sign) => sign.charCodeAt(0))],
    {
      type: 'image/gif',
    },
  );
  const text = new Blob(['нет'], { type: 'text/plain' });
  const broken = new Blob(['нет'], { type: 'image/png' });
  expect(await compressImage(flat)).toEqual({ blob: flat, w: 300, h: 200 });
  // The limit of 1 has no effect, because a GIF is returned before any size is worked out.
  expect(await compressImage(gif, 1)).toEqual({ blob: gif, w: 2, h: 3 });
  expect(await compressImage(text)).toEqual({ blob: text, w: 0, h: 0 });
  expect(await compressImage(broken)).toEqual({ blob: broken, w: 0, h: 0 });
  // The `error` event ends the wait as well. The length is then no finite number and becomes 0.
  expect(await videoMeta(text)).toEqual({ w: 0, h: 0, duration: 0 });
});

test('a picker closed without a choice gives no files', async () => {
  const picked = pickFiles('image/*', true, 'user');
  // The input is in the page as soon as `pickFiles` returns, so it can be found before the promise
  // settles.
  const input = $<HTMLInputElement>('input[type=file]')!;
  expect([input.accept, input.multiple, input.getAttribute('capture')]).toEqual(['image/*', true, 'user']);
  // Stands for the user closing the picker. It leads to the same `done` as a choice, which removes
  // the input and resolves with its empty list.
  input.dispatchEvent(new Event('cancel'));
  expect(await picked).toEqual([]);
  expect($('input')).toBeNull();
});
