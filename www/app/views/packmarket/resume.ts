/*
 * Registers a loader under 'creator' as soon as this module is imported; the items module itself
 * is loaded when that loader runs.
 */
import { goOnWith } from '#core/device/begunwork';

goOnWith('creator', async () => (await import('./items')).resumeItems);
