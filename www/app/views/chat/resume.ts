/*
 * Registers a loader for 'pack' that imports `resumePictures` only when called.
 */
import { goOnWith } from '#core/device/begunwork';

goOnWith('pack', async () => (await import('./panel/addpictures')).resumePictures);
