/*
 * Registers how track uploads are resumed; the upload code is imported only when asked for.
 */
import { goOnWith } from '#core/device/begunwork';

goOnWith('music', async () => (await import('./upload')).resumeTracks);
