import { quoted } from '#common/format';
import { ApiError } from '#core/api';
import { isCommon, isMoving } from '#core/cameranotes';
import { toast } from './toast';

/** Lets the user pick files. A picker closed without a choice gives an empty list. */
export function pickFiles(accept = '*/*', multiple = false, capture?: 'user' | 'environment'): Promise<File[]> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, multiple, hidden: true });
    if (capture) input.setAttribute('capture', capture);
    const done = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', done);
    input.addEventListener('cancel', done);
    document.body.append(input);
    input.click();
  });
}

/** The file as an address that holds all of it. */
export function dataAddress(file: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((done, fail) => {
    reader.onload = () => done(reader.result as string);
    reader.onerror = () => fail(reader.error);
    reader.readAsDataURL(file);
  });
}

export interface Picture {
  blob: Blob;
  w: number;
  h: number;
}

/** Loads the picture without decoding it: enough to know its size as it will be shown. */
export function loadPicture(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = reject;
    image.src = address;
  });
}

/** A file may be gone or changed by the time it is needed, and a dropped folder only looks like one. */
export const isReadable = (file: Blob): Promise<boolean> =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );

/** Whether the browser can show the file as a picture. */
export async function isPicture(file: Blob): Promise<boolean> {
  const address = URL.createObjectURL(file);
  const shown = await loadPicture(address).then(
    () => true,
    () => false,
  );
  URL.revokeObjectURL(address);
  return shown;
}

/**
 * A picture that the browser can't show would be an empty box for whoever gets it: it goes as a file. The user learns it, unless
 * they want that for all of them.
 */
export async function asSeen(files: readonly File[], quietly = false): Promise<File[]> {
  const seen = await Promise.all(
    files.map(async (file) => {
      // Some systems give photos of phones (HEIC) no type.
      const isPhoto = file.type.startsWith('image/') || /\.hei[cf]$/i.test(file.name);
      return !isPhoto || (await isPicture(file)) ? file : new File([file], file.name, { lastModified: file.lastModified });
    }),
  );
  const hidden = files.find((file, i) => seen[i] !== file);
  if (hidden && !quietly)
    toast(`${quoted(hidden.name)} уйдёт файлом: браузер его не показывает. Чтобы фото увидели сразу, сохраните его в JPEG`, 6000);
  return seen;
}

/** What the canvas of a phone takes: pixels in all, and on one side. */
const MOST_PIXELS = 2 ** 24;
const LONGEST = 2 ** 14;

/** The size at which a picture goes out. Of a long strip, such as a screenshot of a whole page, the width counts: it is to be read. */
function smallSize(width: number, height: number, max: number): [w: number, h: number] {
  const [short, long] = [width, height].sort((a, b) => a - b);
  const readable = Math.max(max / long, (max * 9) / 16 / short);
  const factor = Math.min(1, readable, Math.sqrt(MOST_PIXELS / (width * height)), LONGEST / long);
  return [Math.max(1, Math.round(width * factor)), Math.max(1, Math.round(height * factor))];
}

/** Makes a picture small enough to send. A moving one passes as it is, and so does what can't be drawn, with a size of 0 × 0. */
export async function compressImage(file: Blob, max = 1920, q = 0.86): Promise<Picture> {
  const address = URL.createObjectURL(file);
  try {
    const image = await loadPicture(address);
    const { naturalWidth, naturalHeight } = image;
    const isStill = file.type.startsWith('image/') && file.type !== 'image/gif' && !(await isMoving(file));
    if (!isStill) return { blob: file, w: naturalWidth, h: naturalHeight };
    const [w, h] = smallSize(naturalWidth, naturalHeight, max);
    // From the file itself, the browser decodes and shrinks beside the page; drawings and damaged pictures it takes from the element alone.
    const small = await createImageBitmap(file, { resizeWidth: w, resizeHeight: h, resizeQuality: 'high' }).catch(() => null);
    const canvas = new OffscreenCanvas(w, h);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, w, h);
    pen.drawImage(small ?? image, 0, 0, w, h);
    small?.close();
    const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: q });
    // A photo of a kind that not every browser shows, or a drawing, goes as JPEG even if that is larger.
    return { blob: blob.size < file.size || !(await isCommon(file)) ? blob : file, w, h };
  } catch {
    return { blob: file, w: 0, h: 0 };
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** Makes a picture smaller that others will see. One that the browser can't open would be broken for them too. */
export async function shrinkPicture(file: Blob, max: number, q?: number): Promise<Blob> {
  const { blob, w } = await compressImage(file, max, q);
  if (!w) throw new ApiError('Эту картинку не удалось открыть');
  return blob;
}

export interface VideoMeta {
  w: number;
  h: number;
  duration: number;
}

/** What the file tells of itself; zeros when it is no video. */
export function videoMeta(file: Blob): Promise<VideoMeta> {
  return new Promise((resolve) => {
    const video = document.createElement('video');
    const address = URL.createObjectURL(file);
    const done = () => {
      const { videoWidth: w, videoHeight: h, duration } = video;
      resolve({ w, h, duration: Number.isFinite(duration) ? duration : 0 });
      video.removeAttribute('src');
      video.load();
      URL.revokeObjectURL(address);
    };
    video.muted = true;
    video.preload = 'metadata';
    video.onloadedmetadata = video.onerror = done;
    video.src = address;
  });
}

/** The size at which a GIF or film shows. One that the browser can't open would be an empty place for others, too. */
export async function movingSize(file: File): Promise<Pick<VideoMeta, 'w' | 'h'>> {
  const { w, h } = await (file.type.startsWith('video/') ? videoMeta(file) : compressImage(file));
  if (!w) throw new ApiError('Этот файл не удалось открыть');
  return { w, h };
}
