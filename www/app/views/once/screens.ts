import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

/** Shows what may be seen only once. */
export const openOnce = notYet<[message: Message]>('openOnce');
