import { upload } from '#core/net/upload';
import { busy } from '#kit/actions';
import { pickFiles, shrinkPicture } from '#kit/files';

/**
 * Lets the user choose a picture, uploads it and returns its address. The `save` button is disabled during the upload,
 * since a saved form would lack the picture.
 */
export async function choosePicture(
  button: HTMLElement,
  save: HTMLElement,
  name: string,
  signal: AbortSignal,
): Promise<string | undefined> {
  const [file] = await pickFiles('image/*');
  if (!file) return undefined;
  const send = async () => (await upload(await shrinkPicture(file, 1280), name, undefined, signal)).url;
  return busy(save, () => busy(button, send));
}
