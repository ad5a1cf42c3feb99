import type { PackType } from '#common/types';
import { ApiError } from '#core/api';

/** Formats for animations are uploaded unchanged. */
const AS_IS = /\.(?:tgs|webm|gif)$/i;
/** The first bytes of these formats. */
const STARTS = ['\x1f\x8b', '\x1aE\xdf\xa3', 'GIF8'];
const SIDE: Record<PackType, number> = { stickers: 512, emoji: 100 };

async function moves(file: File): Promise<boolean> {
  const start = String.fromCharCode(...new Uint8Array(await file.slice(0, 4).arrayBuffer()));
  return STARTS.some((sign) => start.startsWith(sign));
}

const unreadable = () => new ApiError('Эту картинку не удалось открыть');

/** Prepares a file for a pack. Pictures are centred in a transparent square, and never enlarged. */
export async function prepareFile(file: File, type: PackType): Promise<{ data: Blob; name: string }> {
  if (AS_IS.test(file.name) || /^(?:video\/webm|image\/gif)$/.test(file.type)) {
    // If this browser can't play the file, buyers might see an empty place.
    if (!(await moves(file))) throw unreadable();
    return { data: file, name: file.name };
  }
  const picture = await createImageBitmap(file).catch(() => {
    throw unreadable();
  });
  const side = SIDE[type];
  const scale = Math.min(side / picture.width, side / picture.height, 1);
  const [w, h] = [picture.width, picture.height].map((length) => Math.max(1, Math.round(length * scale)));
  const canvas = new OffscreenCanvas(side, side);
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, (side - w) / 2, (side - h) / 2, w, h);
  picture.close();
  // Browsers that can't encode WebP return a PNG.
  const data = await canvas.convertToBlob({ type: 'image/webp', quality: 0.92 });
  const name = file.name.replace(/\.[^.]*$/, '') || 'sticker';
  return { data, name: `${name}.${data.type === 'image/webp' ? 'webp' : 'png'}` };
}
