import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const openServer = notYet<[chat: Chat]>('openServer');

export const createServer = notYet<[]>('createServer');

export const openCatalog = notYet<[]>('openCatalog');
