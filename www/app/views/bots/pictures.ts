import { ApiError } from '#core/api';
import { isPicture, pickFiles } from '#kit/files';
import { cropImage } from '#screens';

const COVER = { shape: 'rect', aspect: 16 / 7, outW: 1280, title: 'Шапка бота' } as const;
const FACE = { shape: 'circle', aspect: 1, outW: 512, title: 'Фото бота' } as const;

/** Cropping would stop an animation. */
const mayMove = ({ type }: File): boolean => /^image\/(?:gif|webp)$/.test(type);

async function pick(): Promise<File | undefined> {
  const [file] = await pickFiles('image/*');
  // Some formats, as HEIC, don't open in every browser.
  if (file && !(await isPicture(file))) throw new ApiError('Эту картинку не удалось открыть');
  return file;
}

/** Lets the owner choose and crop a bot's picture; null when they cancel. */
export async function pickFace(): Promise<Blob | null> {
  const file = await pick();
  if (!file || mayMove(file)) return file ?? null;
  return (await cropImage(file, FACE))?.blob ?? null;
}

/** The same for the cover. */
export async function pickCover(): Promise<Blob | null> {
  const file = await pick();
  return (file && (await cropImage(file, COVER))?.blob) ?? null;
}
