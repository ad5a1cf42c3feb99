/*
 * Makes short videos with known contents and measures what became of them. Because the picture
 * brightens with time, the brightness of a frame tells which moment of the clip it shows. The
 * steady tone does the same for sound: a peak near 0 means that it got lost.
 */
import { seekable } from '../recording/webm';

/** A video for tests, with a steady tone. Its picture brightens evenly from black to white. */
export async function sampleClip(seconds: number, w = 160, h = 90): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
  const pen = canvas.getContext('2d')!;
  const context = new AudioContext();
  const tone = context.createOscillator();
  const into = context.createMediaStreamDestination();
  tone.connect(into);
  tone.start();
  const stream = canvas.captureStream(30);
  stream.addTrack(into.stream.getAudioTracks()[0]);
  const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=vp8,opus' });
  const slices: Blob[] = [];
  recorder.ondataavailable = ({ data }) => slices.push(data);
  const stopped = new Promise((done) => {
    recorder.onstop = done;
  });
  recorder.start();
  const began = performance.now();
  const draw = () => {
    // The share of the clip that is over. For 3 seconds, 1.5 seconds give 0.5 and a level of 128.
    const passed = (performance.now() - began) / 1000 / seconds;
    const level = Math.round(255 * Math.min(1, passed));
    pen.fillStyle = `rgb(${level} ${level} ${level})`;
    pen.fillRect(0, 0, w, h);
    if (passed < 1) requestAnimationFrame(draw);
    else recorder.stop();
  };
  draw();
  await stopped;
  // Must wait for the recorder to stop, or the tone would end early.
  await context.close();
  return seekable(new Blob(slices, { type: 'video/webm' }));
}

/** The brightness of a video at a time, from 0 to 1. */
export async function brightness(video: Blob, time: number): Promise<number> {
  const element = document.createElement('video');
  element.muted = true;
  element.src = URL.createObjectURL(video);
  await new Promise((done) => {
    element.onloadeddata = done;
  });
  // The handler is set before the time changes, so that the event can't be missed.
  const there = new Promise((done) => {
    element.onseeked = done;
  });
  element.currentTime = time;
  await there;
  const pen = new OffscreenCanvas(1, 1).getContext('2d')!;
  // Shrinks the frame to one pixel. In a grey picture, its red value is enough.
  pen.drawImage(element, 0, 0, 1, 1);
  URL.revokeObjectURL(element.src);
  return pen.getImageData(0, 0, 1, 1).data[0] / 255;
}

/** The peak volume of a recording. */
export async function loudness(recording: Blob): Promise<number> {
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await recording.arrayBuffer());
  // Waves swing below zero too, so the absolute value counts.
  return sound.getChannelData(0).reduce((top, level) => Math.max(top, Math.abs(level)), 0);
}
