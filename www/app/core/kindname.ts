import type { Chat } from '#core/types';

/** What a chat that people run is called, as the object of a sentence: "удалить канал". */
export const whatOf = ({ server, type }: Pick<Chat, 'server' | 'type'>): string =>
  server ? 'сервер' : type === 'channel' ? 'канал' : 'группу';
