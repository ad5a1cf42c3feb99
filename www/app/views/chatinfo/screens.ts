import { notYet } from '#core/notyet';

export const openChatInfo = notYet<[chatId: number]>('openChatInfo');
