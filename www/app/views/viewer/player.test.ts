/*
 * Drives the video player with generated clips, through its buttons, its methods and the `video`
 * element. The tests share one layer: `play` puts a new player into it and starts it, and
 * `afterEach` destroys that player. Loading and playing take time, so the tests wait with `until`
 * before they check the results.
 */
import '/www/styles/index.css';
import { afterEach, expect, test } from 'vitest';
import { until } from '#core/standin';
import { $, h, html } from '#kit/html';
import { sampleClip } from '#media/video/sampleclip';
import { type VideoPlayer, videoPlayer } from './player';
import './viewer.css';

const layer = h(html`<div class="viewer show" style="position:fixed;inset:0"></div>`);
let player: VideoPlayer;
afterEach(() => {
  player.destroy();
  layer.remove();
});

function play(url: string, duration?: number): HTMLVideoElement {
  document.body.append(layer);
  player = videoPlayer({ type: 'video', url, duration }, layer);
  layer.replaceChildren(player.el);
  player.start();
  return $<HTMLVideoElement>('video', player.el)!;
}

/**
 * Limited to the bar, because the middle of the player has a `play` button too.
 */
const press = (act: string) => $(`.player-bar [data-act="${act}"]`, player.el)!.click();

test('speed goes round, jumps stay inside the video, and controls wait while it is paused', async () => {
  const video = play(URL.createObjectURL(await sampleClip(2)));
  await until(() => expect(video.currentTime).toBeGreaterThan(0));
  // The speed begins at 1, so five presses pass through the whole list and come back to it. The
  // word after the label tells whether the button is marked, which it isn't at 1×.
  const labels = Array.from({ length: 5 }, () => {
    press('speed');
    const { textContent, classList } = $('.player-speed', player.el)!;
    return `${textContent} ${classList.contains('on')}`;
  });
  expect(labels).toEqual(['1,25× true', '1,5× true', '2× true', '0,5× true', '1× false']);

  player.toggleUi();
  expect(layer.classList.contains('bare')).toBe(true);
  // Pausing brings the controls back, and the next `toggleUi` must not hide them while the video
  // is paused.
  press('play');
  player.toggleUi();
  expect(layer.classList.contains('bare')).toBe(false);
  // Ten seconds reach beyond both ends of this clip, so the jumps stop at 0 and at its duration.
  player.doubleTap(-10);
  expect(video.currentTime).toBe(0);
  player.doubleTap(10);
  expect(video.currentTime).toBeCloseTo(video.duration);
});

test('a video that does not know its length takes the one of its message', async () => {
  const video = play(URL.createObjectURL(await sampleClip(1)), 42);
  // Files from `MediaRecorder` have no index, and so no duration.
  Object.defineProperty(video, 'duration', { value: Number.POSITIVE_INFINITY });
  await until(() => expect($('.player-bar .grow', player.el)!.textContent).toContain('/ 0:42'));
});

test('a video of which only the sound can be read is offered to be saved, and tried again later', async () => {
  const address = URL.createObjectURL(await sampleClip(1));
  const video = play(address);
  // Hides the real width behind a property of this one element. It is configurable so that
  // deleting it later reveals the real value again.
  Object.defineProperty(video, 'videoWidth', { configurable: true, value: 0 });
  const save = await until(() => $('[data-act="save"]', player.el) ?? Promise.reject(new Error('nothing is offered')));
  expect([save.checkVisibility(), video.checkVisibility(), video.paused]).toEqual([true, false, true]);
  // `rest` sets the source again, so the next start loads the clip anew and checks its width once
  // more.
  player.rest();
  Reflect.deleteProperty(video, 'videoWidth');
  player.start();
  await until(() => expect(video.currentTime).toBeGreaterThan(0));
  expect($('.empty', player.el)).toBeNull();
});
