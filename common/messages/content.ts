import type { AlbumMedia, CallMedia, FileMedia, Message, MessageType, PictureMedia } from '../types';

/** Whether a message is of one of these kinds. TypeScript then knows its media. */
export const isKind = <T extends MessageType>(message: Pick<Message, 'type'>, ...kinds: T[]): message is Message<T> =>
  (kinds as MessageType[]).includes(message.type);

/** Calls with these results never count as unread: the called person has answered or declined. */
export const KNOWN_CALLS = ['done', 'declined'];

/** Whether a message can count as unread for those who didn't write it. */
export const isNews = ({ type, media }: Pick<Message, 'type' | 'media'>): boolean =>
  type !== 'system' && !(type === 'call' && KNOWN_CALLS.includes((media as CallMedia | null)?.status ?? ''));

/** The file fields of a message, whatever its kind. */
export const filesOf = ({ media }: Partial<Pick<Message, 'media'>>): PictureMedia & AlbumMedia & FileMedia => (media ?? {}) as PictureMedia;
