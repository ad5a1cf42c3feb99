import { api } from '#core/api';
import { upload } from '#core/net/upload';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { isPicture, pickFiles, shrinkPicture } from '#kit/files';

const MOST = 20;
/** These may be see-through or move. */
const AS_IS = /^image\/(?:png|webp|gif)$/;

/** Lets the user put pictures into a pack of their own. One that fails is told of and the next one goes on. */
export async function addPictures(pack: number): Promise<boolean> {
  const files = (await pickFiles('image/*', true)).slice(0, MOST);
  for (const file of files) {
    try {
      const picture = AS_IS.test(file.type) && (await isPicture(file)) ? file : await shrinkPicture(file, 512, 0.9);
      const { url } = await upload(picture, file.name);
      await inTurn(`pack ${pack}`, () => api.post(`/api/stickers/packs/${pack}/stickers`, { url }));
    } catch (error) {
      showError(error);
    }
  }
  return files.length > 0;
}
