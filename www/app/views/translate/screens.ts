/*
 * Gives two actions on a message, each made by `notYet` from its name.
 */
import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

export const translateInto = notYet<[message: Message]>('translateInto');

export const transcribe = notYet<[message: Message]>('transcribe');
