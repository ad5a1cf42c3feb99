/*
 * Exports `moveToFolder`, made by `notYet` and typed for one message.
 */
import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

export const moveToFolder = notYet<[message: Message]>('moveToFolder');
