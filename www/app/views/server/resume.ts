/*
 * Registers a loader for `emoji`, whose module is imported only when the loader runs.
 */
import { goOnWith } from '#core/device/begunwork';

goOnWith('emoji', async () => (await import('./emoji')).resumeEmoji);
