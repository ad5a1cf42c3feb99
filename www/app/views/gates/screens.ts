import { notYet } from '#core/notyet';

export const showBotcheck = notYet<[]>('showBotcheck');
