import { notYet } from '#core/notyet';

export const openManage = notYet<[chatId: number]>('openManage');
