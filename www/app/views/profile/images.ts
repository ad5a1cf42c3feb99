import { changeMe } from '#core/account/changeme';
import { ApiError } from '#core/api';
import { upload } from '#core/net/upload';
import { state } from '#core/state';
import { during } from '#kit/during';
import { isPicture, pickFiles } from '#kit/files';
import { toast } from '#kit/toast';
import { type CropOptions, cropImage } from '#screens';

const FRAMES = {
  avatar: { shape: 'circle', aspect: 1, outW: 640, title: 'Фото профиля' },
  cover: { shape: 'rect', aspect: 3, outW: 1500, title: 'Обложка' },
} satisfies Record<string, CropOptions>;

export type ImageKind = keyof typeof FRAMES;

/** An animated picture up to this size (bytes) isn't cropped, which would stop the animation. */
const MOVING = 12 * 1_048_576;

const mayMove = ({ type, size }: File): boolean => /^image\/(?:gif|webp)$/.test(type) && size < MOVING;

/** Lets the user choose and crop a picture; null when they cancel. */
async function choose(kind: ImageKind): Promise<{ file: Blob; name: string } | null> {
  const [file] = await pickFiles('image/*');
  if (!file) return null;
  // Some formats, as HEIC, don't open in every browser.
  if (!(await isPicture(file))) throw new ApiError('Эту картинку не удалось открыть');
  if (mayMove(file)) return { file, name: `${kind}.${file.type.split('/')[1]}` };
  const cropped = await cropImage(file, FRAMES[kind]);
  return cropped && { file: cropped.blob, name: `${kind}.jpg` };
}

/** A subscriber's video that covers the picture. */
const OVER = { avatar: 'avatar_video', cover: 'cover_video' } as const;

const DONE: Record<ImageKind, string> = { avatar: 'Фото профиля обновлено', cover: 'Обложка обновлена' };

/** Replaces the user's picture or cover, for everybody at once. */
export async function changeImage(kind: ImageKind, done = DONE[kind]): Promise<void> {
  const chosen = await choose(kind);
  if (!chosen) return;
  await during('Загрузка…', async () => {
    const { url } = await upload(chosen.file, chosen.name);
    const { premium, premium_profile } = state.me!;
    // The old video would cover the new picture.
    const covered = premium && premium_profile?.[OVER[kind]];
    await changeMe({ [kind]: url, ...(covered && { [OVER[kind]]: null }) });
  });
  toast(done);
}
