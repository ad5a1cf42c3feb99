import { ApiError } from '#core/api';
import { isPicture, pickFiles } from '#kit/files';
import { cropImage } from '#screens';

const COVER = { shape: 'rect', aspect: 16 / 7, outW: 1280, title: 'Шапка бота' } as const;
const FACE = { shape: 'circle', aspect: 1, outW: 512, title: 'Фото бота' } as const;

/** A moving picture stays as it is: cropping would stop it. */
const mayMove = ({ type }: File): boolean => /^image\/(?:gif|webp)$/.test(type);

async function pick(): Promise<File | undefined> {
  const [file] = await pickFiles('image/*');
  // Some cameras write pictures that not every browser shows.
  if (file && !(await isPicture(file))) throw new ApiError('Эту картинку не удалось открыть');
  return file;
}

/** Lets the owner choose a bot's picture and its part; null when they don't. */
export async function pickFace(): Promise<Blob | null> {
  const file = await pick();
  if (!file || mayMove(file)) return file ?? null;
  return (await cropImage(file, FACE))?.blob ?? null;
}

/** The same for the picture above its page. */
export async function pickCover(): Promise<Blob | null> {
  const file = await pick();
  return (file && (await cropImage(file, COVER))?.blob) ?? null;
}
