/*
 * Registers `goBackToDocument` under 'document', importing its module only when the callback runs.
 */
import { goOnWith } from '#core/device/begunwork';

goOnWith('document', async () => (await import('./reopen')).goBackToDocument);
