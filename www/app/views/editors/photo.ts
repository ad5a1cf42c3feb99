/*
 * Asks for a shape, lets the user crop the photo to it and wraps the result in a new JPEG file.
 * The photo is measured first, because the size appears in the menu, gives the original shape its
 * aspect and decides the width of the result.
 */
import { loadPicture } from '#kit/files';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { cropImage } from './cropper';

/**
 * Bounds for the width of the result, in pixels. The height follows from the aspect and has no
 * bounds of its own.
 */
const [LEAST, MOST] = [320, 2560];

const SHAPES: [label: string, aspect: number][] = [
  ['Квадрат 1:1', 1],
  ['Портрет 4:5', 4 / 5],
  ['Классика 4:3', 4 / 3],
  ['Широкий 16:9', 16 / 9],
  ['Вертикальный 9:16', 9 / 16],
];

async function sizeOf(photo: File): Promise<[w: number, h: number] | null> {
  const address = URL.createObjectURL(photo);
  const image = await loadPicture(address).catch(() => null);
  URL.revokeObjectURL(address);
  // A picture that reports no width is treated like one that failed to load, so the aspect is
  // never a division by zero.
  return image?.naturalWidth ? [image.naturalWidth, image.naturalHeight] : null;
}

/** Lets the user choose a shape and crop a photo. Resolves with null when it stays unchanged. */
export async function editPhoto(photo: File): Promise<File | null> {
  const size = await sizeOf(photo);
  if (!size) {
    toast('Не удалось открыть фото');
    return null;
  }
  const [w, h] = size;
  const aspect = await actionSheet<number>(
    [
      { label: 'Как есть (оригинал)', sub: `${w}×${h}`, icon: 'image', value: w / h },
      ...SHAPES.map(([label, value]) => ({ label, icon: 'select' as const, value })),
    ],
    'Обрезать фото',
  );
  // Dismissing the menu ends here. The real aspects are all above zero, so none is mistaken for
  // it.
  if (!aspect) return null;
  // A wide shape takes the photo's width, a tall one the width that its full height allows: 9:16
  // of 800 × 600 gives 338. The bounds may enlarge a small photo.
  const outW = Math.max(LEAST, Math.min(MOST, aspect >= 1 ? w : Math.round(h * aspect)));
  const cropped = await cropImage(photo, { shape: 'rect', aspect, outW, title: 'Обрезка фото' });
  // A cancelled crop passes its null on. Only the last ending is replaced, so "a.b.png" becomes
  // "a.b.jpg".
  return cropped && new File([cropped.blob], `${(photo.name || 'photo').replace(/\.\w+$/, '')}.jpg`, { type: 'image/jpeg' });
}
