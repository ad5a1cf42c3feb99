import { LARGEST_FILE } from '#common/limits';
import { changeMe } from '#core/account/changeme';
import { upload } from '#core/net/upload';
import { during } from '#kit/during';
import { pickFiles, videoMeta } from '#kit/files';
import { toast } from '#kit/toast';

export type VideoLook = 'avatar_video' | 'cover_video';

/** The limit for users is 15 seconds, but recordings are often slightly longer. */
const LONGEST = 16;

/** Why a video can't be used; undefined when it can. */
export async function refusal(file: File): Promise<string | undefined> {
  if (file.size > LARGEST_FILE.look) return 'Видео слишком большое (максимум 30 МБ)';
  const { w, duration } = await videoMeta(file);
  if (!w) return 'Это видео не удалось открыть';
  if (duration > LONGEST) return 'Видео должно быть не длиннее 15 секунд';
  return undefined;
}

/** Lets the user choose a video for their profile. The upload goes on when the page is closed. */
export async function chooseVideo(look: VideoLook): Promise<void> {
  const [file] = await pickFiles('video/*');
  if (!file) return;
  const no = await refusal(file);
  if (no) return void toast(no);
  await during('Загрузка видео…', async (update) => {
    const { url } = await upload(file, `${look}.mp4`, (part) => update(`Загрузка видео… ${Math.round(part * 100)}%`));
    await changeMe({ [look]: url });
  });
  toast('Готово ✨');
}
