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

export interface Picture {
  blob: Blob;
  w: number;
  h: number;
}

/** Makes a picture small enough to send. What is no picture, or a moving one, passes as it is. */
export async function compressImage(file: Blob, max = 1920, q = 0.86): Promise<Picture> {
  try {
    const full = await createImageBitmap(file);
    const { width, height } = full;
    if (!file.type.startsWith('image/') || file.type === 'image/gif') {
      full.close();
      return { blob: file, w: width, h: height };
    }
    const factor = Math.min(1, max / Math.max(width, height));
    const [w, h] = [Math.round(width * factor), Math.round(height * factor)];
    const canvas = new OffscreenCanvas(w, h);
    const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, w, h);
    pen.drawImage(full, 0, 0, w, h);
    full.close();
    const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: q });
    return { blob: blob.size < file.size ? blob : file, w, h };
  } catch {
    return { blob: file, w: 0, h: 0 };
  }
}

export interface VideoMeta {
  w: number;
  h: number;
  duration: number;
}

export function videoMeta(file: Blob): Promise<VideoMeta> {
  return new Promise((resolve) => {
    const video = document.createElement('video');
    const done = () => {
      const { videoWidth: w, videoHeight: h, duration } = video;
      URL.revokeObjectURL(video.src);
      resolve({ w, h, duration: Number.isFinite(duration) ? duration : 0 });
    };
    video.muted = true;
    video.preload = 'metadata';
    video.addEventListener('loadedmetadata', done);
    video.addEventListener('error', done);
    video.src = URL.createObjectURL(file);
  });
}

const MAX_HEIGHT = 168;

/** Lets a text area grow with its content. Call the answer after changing the text by hand. */
export function autoGrow(area: HTMLTextAreaElement): () => void {
  const mark = () => area.classList.toggle('scrolled', area.scrollTop > 2);
  const refit = () => {
    area.style.height = 'auto';
    const needed = area.scrollHeight;
    const height = Math.min(needed, MAX_HEIGHT);
    area.style.height = `${height}px`;
    area.style.overflowY = needed > MAX_HEIGHT ? 'auto' : 'hidden';
    area.parentElement?.classList.toggle('multi', height > 48);
    mark();
  };
  area.addEventListener('input', refit);
  area.addEventListener('scroll', mark, { passive: true });
  refit();
  return refit;
}

/** Copies the text and says so; answers whether it did. */
export async function copyText(text: string): Promise<boolean> {
  const copied = await navigator.clipboard.writeText(text).then(
    () => true,
    () => copyByHand(text),
  );
  if (copied) toast('Скопировано');
  return copied;
}

function copyByHand(text: string): boolean {
  const area = document.createElement('textarea');
  area.value = text;
  document.body.append(area);
  area.select();
  const copied = document.execCommand('copy');
  area.remove();
  return copied;
}
