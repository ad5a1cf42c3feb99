import { filesOf } from '#common/messages/content';
import type { Message, MessageType, RecordingMedia, StickerMedia } from '#common/types';
import { type Check, type Fields, flag, list, number, text, word } from '../records';
import { decryptBlobUrl, type FileKey, foundAt, isRefused } from './files';

type SecretMedia = RecordingMedia & StickerMedia & FileKey & { spoiler?: boolean };

/** All that a sender says about a file. Whatever else they name, as that it was found clean, would be the word of a stranger. */
const FIELDS: Fields<SecretMedia> = {
  ...{ url: text, preview: text, fk: text, fiv: text, name: text, mime: text, size: number },
  ...{ w: number, h: number, duration: number, waveform: list(number), spoiler: flag, once: flag },
  ...{ kind: text, builtin: word, emoji: text, id: number, pack_id: number },
};

/** The media of a decrypted message, with the fields that secret chats have. */
export function soundMedia(given: unknown): Message['media'] {
  if (typeof given !== 'object' || !given) return null;
  const fields = Object.entries(FIELDS) as [keyof SecretMedia, Check<unknown>][];
  const known = fields.map(([name, check]) => [name, check((given as SecretMedia)[name])]);
  return Object.fromEntries(known.filter(([, value]) => value !== undefined));
}

/** How the files of these kinds must begin. A message whose file is something else shows it as an ordinary file. */
const DRAWN: Partial<Record<MessageType, RegExp>> = {
  image: /^image/,
  sticker: /^image/,
  gif: /^(?:image|video)/,
  video: /^video/,
  videonote: /^video/,
  voice: /^(?:audio|video)/,
};

/**
 * Makes the file of a message ready to be drawn, if it has one. The file itself tells its type and size. Rejects when it can't be
 * loaded.
 */
export async function withFile<T extends Pick<Message, 'type' | 'media'>>(message: T): Promise<T> {
  const media = filesOf(message) as SecretMedia;
  const open = [media.preview, !media.fk && media.url].map((url) => url && isRefused(url));
  if ((await Promise.all(open)).some(Boolean)) throw new TypeError('Nothing to draw');
  if (!media.url || !media.fk) return message;
  const url = await decryptBlobUrl(media.url, media.fk, media.fiv ?? '', media.mime);
  const found = foundAt(url);
  // The user's own file, which this page has sent.
  if (!found) return { ...message, media: { ...media, url } };
  const type = DRAWN[message.type]?.test(found.type) === false ? 'file' : message.type;
  return { ...message, type, media: { ...media, url, mime: found.type, size: found.size } };
}
