import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

interface OpenServer {
  /** False where the caller opens a channel: otherwise a wide window does it by itself. */
  autoOpen?: boolean;
}

export const openServer = notYet<[chat: Chat, options?: OpenServer]>('openServer');

export const createServer = notYet<[]>('createServer');

export const openCatalog = notYet<[]>('openCatalog');
