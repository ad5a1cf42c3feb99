import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

/** Asks for how long, and shares where the user is. */
export const startLive = notYet<[chatId: number, topicId?: number]>('startLive');

export const openLiveMap = notYet<[message: Message<'location'>]>('openLiveMap');
