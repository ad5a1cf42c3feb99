import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

export const remindAbout = notYet<[message: Message, note?: string]>('remindAbout');
