import { notYet } from '#core/notyet';

export const openHashtag = notYet<[tag: string, chatId?: number | null]>('openHashtag');
