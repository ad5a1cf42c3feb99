/*
 * Tests the three editors in a real page, by pressing their buttons and sending them pointer,
 * wheel and key events. The sample picture has a different colour at every place, so comparing
 * colours on the stage with those in the result shows whether the right part was cut. The video
 * test reads the brightness of the first frame in the same spirit. The editors are started without
 * awaiting them, since their promises settle only after the test has pressed something.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { until } from '#core/standin';
import { $, $$, h, html } from '#kit/html';
import { handleBack } from '#kit/pages';
import { brightness, sampleClip } from '#media/video/sampleclip';
import { cropImage } from './cropper';
import { editPhoto } from './photo';
import { editVideo } from './trimmer';

// The editors' panels need a page to open in. A fresh element for each test keeps one from leaving
// its remains to the next.
beforeEach(() => document.body.append(h(html`<div id="app"></div>`)));
afterEach(() => $('#app')!.remove());

/** A picture whose colour is different at every place. */
async function sample(w: number, h: number, name = ''): Promise<File> {
  const canvas = new OffscreenCanvas(w, h);
  const pen = canvas.getContext('2d')!;
  for (const [colour, toX, toY] of [
    ['#f00', w, 0],
    ['#0f0', 0, h],
  ] as const) {
    const slope = pen.createLinearGradient(0, 0, toX, toY);
    slope.addColorStop(0, '#000');
    slope.addColorStop(1, colour);
    // Adds the two slopes instead of covering one with the other: red grows from left to right and
    // green from top to bottom. The middle has about half of both.
    pen.globalCompositeOperation = 'lighter';
    pen.fillStyle = slope;
    pen.fillRect(0, 0, w, h);
  }
  return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
}

/** The photo as a phone held upright saves it: turned, with the orientation in EXIF. */
async function upright(photo: File): Promise<File> {
  const bitmap = await createImageBitmap(photo);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  // It has to be a JPEG, because the orientation is put in as a segment of that format.
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 });
  const note = 'ffe1 0022 457869660000 49492a0008000000 0100 120103000100000006000000 00000000';
  const bytes = note
    .replaceAll(' ', '')
    .match(/../g)!
    .map((byte) => Number.parseInt(byte, 16));
  // The segment goes right behind the first two bytes, the marker that opens every JPEG. The
  // pixels stay as they were; only the way they are to be shown changes.
  return new File([jpeg.slice(0, 2), new Uint8Array(bytes), jpeg.slice(2)], photo.name, { type: 'image/jpeg' });
}

type Colour = number[];
/**
 * Reads one pixel by drawing it onto a canvas of 1 × 1. Only red and green are kept, as the sample
 * has no blue.
 */
const colourAt = (source: CanvasImageSource, x: number, y: number): Colour => {
  const pen = new OffscreenCanvas(1, 1).getContext('2d')!;
  pen.drawImage(source, Math.round(x), Math.round(y), 1, 1, 0, 0, 1, 1);
  return [...pen.getImageData(0, 0, 1, 1).data].slice(0, 2);
};
/**
 * The largest gap in one channel: [100, 50] and [103, 49] differ by 3.
 */
const difference = (a: Colour, b: Colour): number => Math.max(...a.map((value, i) => Math.abs(value - b[i])));

/**
 * Finds a button by a part of its text or label and takes the last match, so a later panel wins
 * over an earlier one. It throws when there is none, which lets `until` try again while a panel is
 * still opening.
 */
const press = (label: string): void =>
  $$('.cut:not([inert]) button, .action')
    .findLast((button) => [button.textContent, button.ariaLabel].some((text) => text?.includes(label)))!
    .click();

/** Drags from the middle of the stage. */
function drag(stage: HTMLElement, x: number, y: number): void {
  // A made-up pointer isn't active in the browser, so the real method would throw.
  stage.setPointerCapture = () => {};
  const { left, top, width, height } = stage.getBoundingClientRect();
  const point = (type: string, part: number, buttons: number) =>
    stage.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, buttons, clientX: left + width / 2 + x * part, clientY: top + height / 2 + y * part }),
    );
  point('pointerdown', 0, 1);
  // Two moves, to half the way and then all of it, so that following a grip is tested over more
  // than one step.
  point('pointermove', 0.5, 1);
  point('pointermove', 1, 1);
  point('pointerup', 1, 0);
}

// The sizes lie on both sides of the preview's 2560 pixels, so both the image itself and a reduced
// copy get drawn. An odd number of turns swaps width and height.
test.each([
  { size: [900, 600], aspect: 1, turns: 0 },
  { size: [900, 600], aspect: 16 / 9, turns: 1 },
  { size: [300, 500], aspect: 0.8, turns: 3 },
  { size: [900, 600], aspect: 0.8, turns: 0, fromPhone: true },
  // These are larger than the preview.
  { size: [3000, 4000], aspect: 3, turns: 2 },
  { size: [4000, 3000], aspect: 0.8, turns: 1, fromPhone: true },
])('a picture of $size comes out as the frame showed it, turned $turns times', async ({ size: [w, h], aspect, turns, fromPhone }) => {
  const picture = await sample(w, h);
  const cropped = cropImage(fromPhone ? await upright(picture) : picture, { shape: 'rect', aspect, outW: 600 });
  // Throws until the panel has its canvas, so this waits for the editor to open.
  const canvas = await until(() => $<HTMLCanvasElement>('.cut canvas')!.getContext('2d')!.canvas);
  const stage = $('.cut-stage')!;
  // Pixels of the canvas for one pixel of the page. Colours are read in the former, while events
  // are sent in the latter.
  const unit = canvas.width / stage.clientWidth;
  const middle = { x: canvas.width / 2, y: canvas.height / 2 };
  for (let i = 0; i < turns; i++) press('Повернуть');

  // Zooming keeps the point under the mouse in its place.
  const under = { x: middle.x + 60 * unit, y: middle.y - 20 * unit };
  // Read after the turns and before the wheel, so that zooming is the only difference between the
  // two readings.
  const before = colourAt(canvas, under.x, under.y);
  const { left, top } = stage.getBoundingClientRect();
  const at = { clientX: left + under.x / unit, clientY: top + under.y / unit };
  // Enlarges by exp(0.6), about 1.8, which stays below the limit of four times the least scale.
  stage.dispatchEvent(new WheelEvent('wheel', { deltaY: -400, cancelable: true, ...at }));
  expect(difference(colourAt(canvas, under.x, under.y), before)).toBeLessThan(4);
  // Moves the picture off the centre; otherwise a cut that ignored its position could still pass.
  drag(stage, -35, 20);

  // The frame's width as `Crop` works it out: 48 is its margin of 24 on both sides. This must
  // change along with that margin.
  const frame = Math.min(stage.clientWidth - 48, (stage.clientHeight - 48) * aspect) * unit;
  // Takes places as parts of the frame, measured from its middle: -0.5 is the left or top edge and
  // 0.5 the opposite one.
  const shown = (x: number, y: number) => colourAt(canvas, middle.x + x * frame, middle.y + (y * frame) / aspect);
  // These colours have to be read before "done" is pressed, as the panel closes afterwards.
  const places = [-0.45, -0.05, 0.45].flatMap((x) => [-0.4, 0.05, 0.4].map((y) => [x, y, shown(x, y)] as const));
  press('Готово');
  const { blob, w: width, h: height } = (await cropped)!;
  expect([width, height]).toEqual([600, Math.round(600 / aspect)]);
  const result = await createImageBitmap(blob);
  // Adding 0.5 moves the origin from the middle to the corner: -0.45 becomes 0.05, which is pixel
  // 30 of 600. The tolerance leaves room for JPEG and for scaling.
  for (const [x, y, colour] of places)
    expect(difference(colourAt(result, (x + 0.5) * width, (y + 0.5) * height), colour), `at ${x}, ${y}`).toBeLessThan(8);
});

test('nothing comes of a crop that is given up, or of what is no picture', async () => {
  const given = cropImage(await sample(50, 50));
  await until(() => expect($('.cut')).not.toBeNull());
  // Closes the panel without an answer, as the back button would.
  handleBack();
  expect(await given).toBeNull();
  expect(await cropImage(new Blob(['text']))).toBeNull();
  expect(await editPhoto(new File(['text'], 'a.jpg'))).toBeNull();
  // `editPhoto` tells the user, whereas `cropImage` only returns null.
  expect($('.toast')!.textContent).toBe('Не удалось открыть фото');
});

// The first width is capped at 2560 and the third raised to 320. The second is 600 × 9/16 = 337.5,
// rounded to 338, whose height is then 600.9, rounded to 601. Only the last ending of a name is
// replaced, and an empty name becomes "photo".
test.each([
  ['Широкий 16:9', 4000, 3000, 'IMG_01.heic.png', 2560, 1440, 'IMG_01.heic.jpg'],
  ['Вертикальный 9:16', 800, 600, 'a', 338, 601, 'a.jpg'],
  ['Квадрат 1:1', 200, 200, '', 320, 320, 'photo.jpg'],
  ['Как есть', 500, 700, 'b.png', 500, 700, 'b.jpg'],
] as const)('"%s" of a photo of %i × %i', async (shape, w, h, name, width, height, edited) => {
  const photo = editPhoto(await sample(w, h, name));
  await until(() => press(shape));
  await until(() => press('Готово'));
  const file = (await photo)!;
  const { width: outW, height: outH } = await createImageBitmap(file);
  expect([file.name, outW, outH]).toEqual([edited, width, height]);
});

test('a video begins with the picture that was chosen; one that stays whole is not recorded anew', async () => {
  const clip = new File([await sampleClip(3)], 'clip.webm', { type: 'video/webm' });
  // The track is revealed once the video's length is known; before that, pressing "done" does
  // nothing.
  const ready = () => until(() => expect($('.cut:not([inert]) .trim-track')?.hidden).toBe(false));
  const untouched = editVideo(clip);
  await ready();
  press('Готово');
  expect(await untouched).toBeNull();

  const cut = editVideo(clip);
  await ready();
  // The event has to bubble, because the listener sits on the track and not on its ends.
  const key = (end: string, name: string) =>
    $(`.cut:not([inert]) [aria-label="${end}"]`)!.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }),
    );
  // Two steps of one second put the start at 2 s. The end then stops at 2.5 s, however often it is
  // pushed back.
  key('Начало', 'PageUp');
  key('Начало', 'PageUp');
  // The ends of the selection keep their distance.
  for (let i = 0; i < 5; i++) key('Конец', 'PageDown');
  press('Готово');
  const file = (await cut)!;
  expect(file.name).toBe('clip-cut.webm');
  expect(await brightness(file, 0)).toBeCloseTo(2 / 3, 1);
});
