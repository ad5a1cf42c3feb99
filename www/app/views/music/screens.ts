import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

export const addToMusic = notYet<[message: Message]>('addToMusic');
