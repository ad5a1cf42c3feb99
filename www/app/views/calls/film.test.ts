/*
 * Tests `keepWhole` with real layout: canvas streams play in tiles of fixed size, and the classes
 * are polled, as a video's size is known only once it has loaded.
 */
import { expect, onTestFinished, test } from 'vitest';
import { $, $$, h, html } from '#kit/html';
import { film, keepWhole } from './film';

/** A video stream of this size. */
function camera(width: number, height: number): MediaStream {
  const canvas = h(html`<canvas width="${width}" height="${height}"></canvas>`) as HTMLCanvasElement;
  const pen = canvas.getContext('2d')!;
  // A canvas stream gives a new frame only when something is painted.
  const timer = setInterval(() => pen.fillRect(0, 0, width, height), 50);
  onTestFinished(() => clearInterval(timer));
  return canvas.captureStream();
}

test('a picture is whole where its place would cut much of it, and fills it where not', async () => {
  const place = (width: number, height: number) => html`<div style="position:relative;width:${width}px;height:${height}px">${film()}</div>`;
  const call = h(html`<section>${place(320, 200)}${place(320, 200)}${place(100, 180)}</section>`);
  document.body.append(call);
  const life = new AbortController();
  onTestFinished(() => {
    life.abort();
    call.remove();
  });
  keepWhole(call, life.signal);
  // In tile order, the shapes differ by factors of 1.6 / 0.5625 = 2.84, 1.6 / 1.33 = 1.2 and about
  // 1.01, so only the first exceeds 1.5.
  const sizes = [
    [180, 320],
    [320, 240],
    [180, 320],
  ];
  $$<HTMLVideoElement>('video', call).forEach((video, at) => {
    video.srcObject = camera(sizes[at][0], sizes[at][1]);
  });
  const whole = () => $$('.call-film', call).map(({ classList }) => classList.contains('whole'));
  await expect.poll(whole).toEqual([true, false, false]);
  // The phone has been turned to landscape.
  const [first] = $$<HTMLVideoElement>('video', call);
  // Now 1.78 against 1.6, a factor of 1.11.
  first.srcObject = camera(320, 180);
  await expect.poll(whole).toEqual([false, false, false]);
  expect($('canvas', call)!.checkVisibility()).toBe(false);
});
