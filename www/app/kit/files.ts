import { quoted } from '#common/format';
import { ApiError } from '#core/api';
import { isCommon, isMoving } from '#core/cameranotes';
import { toast } from './toast';

/** Lets the user pick files. The list is empty when they cancel. */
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

/** The file as a `data:` address. */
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

/** Loads a picture without decoding it, which is enough for its size. */
export function loadPicture(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = reject;
    image.src = address;
  });
}

/** False for files that are gone or changed, and for dropped folders. */
export const isReadable = (file: Blob): Promise<boolean> =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );

export async function isPicture(file: Blob): Promise<boolean> {
  const address = URL.createObjectURL(file);
  const shown = await loadPicture(address).then(
    () => true,
    () => false,
  );
  URL.revokeObjectURL(address);
  return shown;
}

/** Turns pictures that this browser can't show into plain files: others would see an empty box. The user is told, unless `quietly`. */
export async function asSeen(files: readonly File[], quietly = false): Promise<File[]> {
  const seen = await Promise.all(
    files.map(async (file) => {
      // Some systems give HEIC photos no type.
      const isPhoto = file.type.startsWith('image/') || /\.hei[cf]$/i.test(file.name);
      return !isPhoto || (await isPicture(file)) ? file : new File([file], file.name, { lastModified: file.lastModified });
    }),
  );
  const hidden = files.find((file, i) => seen[i] !== file);
  if (hidden && !quietly)
    toast(`${quoted(hidden.name)} уйдёт файлом: браузер его не показывает. Чтобы фото увидели сразу, сохраните его в JPEG`, 6000);
  return seen;
}

/** The largest canvas of phones: pixels in all, and on one side. */
const MOST_PIXELS = 2 ** 24;
const LONGEST = 2 ** 14;

/**
 * The size at which a picture is sent. For long strips, as screenshots of a whole page, `max` applies to the width, so that they stay
 * readable.
 */
function smallSize(width: number, height: number, max: number): [w: number, h: number] {
  const [short, long] = [width, height].sort((a, b) => a - b);
  const readable = Math.max(max / long, (max * 9) / 16 / short);
  const factor = Math.min(1, readable, Math.sqrt(MOST_PIXELS / (width * height)), LONGEST / long);
  return [Math.max(1, Math.round(width * factor)), Math.max(1, Math.round(height * factor))];
}

/** Makes a picture small enough to send. Animated pictures stay as they are. What can't be drawn does too, with a size of 0 × 0. */
export async function compressImage(file: Blob, max = 1920, q = 0.86): Promise<Picture> {
  const address = URL.createObjectURL(file);
  try {
    const image = await loadPicture(address);
    const { naturalWidth, naturalHeight } = image;
    const isStill = file.type.startsWith('image/') && file.type !== 'image/gif' && !(await isMoving(file));
    if (!isStill) return { blob: file, w: naturalWidth, h: naturalHeight };
    const [w, h] = smallSize(naturalWidth, naturalHeight, max);
    // From the file, the browser decodes and shrinks outside the main thread. SVG and damaged pictures work only through the `img`
    // element.
    const small = await createImageBitmap(file, { resizeWidth: w, resizeHeight: h, resizeQuality: 'high' }).catch(() => null);
    const canvas = new OffscreenCanvas(w, h);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, w, h);
    pen.drawImage(small ?? image, 0, 0, w, h);
    small?.close();
    const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: q });
    // Drawings and photos of rarer formats are sent as JPEG even if that is larger, since not every browser shows them.
    return { blob: blob.size < file.size || !(await isCommon(file)) ? blob : file, w, h };
  } catch {
    return { blob: file, w: 0, h: 0 };
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** Makes a picture smaller. Throws when the browser can't open it, since others couldn't either. */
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

/** Size and length of a video; zeros when the file is none. */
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

/** The size at which a GIF or film is shown. Throws when the browser can't open it, since others couldn't either. */
export async function movingSize(file: File): Promise<Pick<VideoMeta, 'w' | 'h'>> {
  const { w, h } = await (file.type.startsWith('video/') ? videoMeta(file) : compressImage(file));
  if (!w) throw new ApiError('Этот файл не удалось открыть');
  return { w, h };
}
