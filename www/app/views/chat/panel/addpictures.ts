/*
 * Adds picked pictures to a sticker pack. Each file is prepared, uploaded and then posted to the
 * pack as a job of `fileWork`, which also supplies the progress text, the final notice and the
 * `resume` exported here.
 */
import { pluralForm } from '#common/format';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upload } from '#core/net/upload';
import { inTurn } from '#core/wishes';
import { isPicture, pickFiles, shrinkPicture } from '#kit/files';
import { fileWork } from '#kit/filework';
import { toast } from '#kit/toast';

/**
 * The most files taken from one pick: of 25 chosen, the first 20 are used.
 */
const MOST = 20;
/** These formats can be transparent or animated, and are uploaded unchanged. */
const AS_IS = /^image\/(?:png|webp|gif)$/;

const pictures = fileWork<{ pack: number }>('pack', {
  async add({ file, pack, key }) {
    // The type alone doesn't decide: a file of these formats must also pass `isPicture`. Whatever
    // fails either test goes through `shrinkPicture`.
    const picture = AS_IS.test(file.type) && (await isPicture(file)) ? file : await shrinkPicture(file, 512, 0.9);
    const { url } = await upload(picture, file.name);
    await inTurn(`pack ${pack}`, () => api.post(`/api/stickers/packs/${pack}/stickers`, { url, key }));
  },
  going: (count) => `Загрузка ${count} ${pluralForm(count, 'стикера', 'стикеров', 'стикеров')}…`,
  done(count) {
    toast(`Добавлено: ${count}`);
    bus.emit('stickers:changed');
  },
});

export const resumePictures = pictures.resume;

/** Lets the user add pictures to a sticker pack of their own. */
export async function addPictures(pack: number): Promise<boolean> {
  const files = (await pickFiles('image/*', true)).slice(0, MOST);
  if (files.length) await pictures.take(files, { pack });
  // Tells whether files were picked, which the sticker tab uses to decide on a redraw. It says
  // nothing about how each file fared.
  return files.length > 0;
}
