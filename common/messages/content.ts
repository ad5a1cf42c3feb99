import type { AlbumMedia, CallMedia, FileMedia, Message, MessageType, PictureMedia } from '../types';

/** Whether a message is of one of the kinds: its media are known then. */
export const isKind = <T extends MessageType>(message: Pick<Message, 'type'>, ...kinds: T[]): message is Message<T> =>
  (kinds as MessageType[]).includes(message.type);

/** How calls ended of which everybody knows who was called: they have taken or declined them. */
export const KNOWN_CALLS = ['done', 'declined'];

/** Whether a message of somebody else waits to be seen. */
export const isNews = ({ type, media }: Pick<Message, 'type' | 'media'>): boolean =>
  type !== 'system' && !(type === 'call' && KNOWN_CALLS.includes((media as CallMedia | null)?.status ?? ''));

/** What a message carries of files, whichever kind it is. */
export const filesOf = ({ media }: Partial<Pick<Message, 'media'>>): PictureMedia & AlbumMedia & FileMedia => (media ?? {}) as PictureMedia;
