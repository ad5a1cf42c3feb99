import type { Message } from '#core/types';

/** Shows what may be seen only once. */
export const openOnce = async (message: Message): Promise<void> => (await import('./layer')).openOnce(message);
