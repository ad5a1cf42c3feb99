import { filesOf } from '#common/messages/content';
import type { Chat, Me, Message, MessageType, StickerMedia, StoredFile, UploadResult } from '#common/types';
import type { UploadProgress, upload } from '../net/upload';
import { checkMessage } from '../records';
import { state } from '../state';
import { decryptEnvelope, encryptFor, type SecretPayload } from './envelope';
import { decryptBlobUrl, encryptBlob, type FileKey } from './files';

/** What a secret message can be. Anything else in its envelope, as a receipt for money, would be made up by the sender. */
const KINDS: MessageType[] = ['text', 'sticker', 'image', 'gif', 'video', 'file', 'voice', 'videonote'];

/** The envelope of a message to the other person of a secret chat. */
export async function secretPayload(chat: Pick<Chat, 'id' | 'peer'>, payload: SecretPayload): Promise<string> {
  return encryptFor(state.me as Me, chat.peer?.id ?? 0, chat.id, payload);
}

/** Uploads a file that only the other device can open, and gives what the message must carry for that. */
export async function secretUpload(
  blob: Blob,
  send: typeof upload,
  onProgress?: UploadProgress,
  signal?: AbortSignal,
): Promise<Pick<UploadResult, 'url' | 'mime' | 'size'> & FileKey> {
  const { blob: sealed, fk, fiv } = await encryptBlob(blob);
  const { url } = await send(sealed, 'secret.bin', onProgress, signal);
  return { url, fk, fiv, mime: blob.type || 'application/octet-stream', size: blob.size };
}

/** What an encrypted message shows: its words and media, or why it stays closed. */
export type Plain = Pick<Message, 'type' | 'text' | 'media'>;

const closed = (reason: string): Plain => ({ type: 'text', text: `🔒 ${reason}`, media: null });

/** The content of a message whose file can't be had now. The next try may bring it. */
export const UNAVAILABLE = closed('Файл недоступен');

/** Where uploaded files lie. Any other address would tell whoever made up the message who reads it, and when. */
const UPLOADED = /^\/uploads\/[\w-]+(?:\.\w+)?$/;

async function plainOf({ id, text = '' }: Pick<Message, 'id' | 'text'>, chatId: number): Promise<Plain> {
  const payload = await decryptEnvelope(state.me as Me, chatId, text, id);
  if ('error' in payload) return closed(payload.error);
  const { t = 'text', text: words = '', media } = payload;
  if (!KINDS.includes(t)) return { type: 'text', text: words, media: null };
  const { url, preview } = filesOf({ media }) as StickerMedia;
  if ([url, preview].some((address) => address && !UPLOADED.test(address))) return UNAVAILABLE;
  return { type: t, text: words, media: media ? { ...media } : null };
}

/** The message as it is to be drawn. The received one stays as it came. Never rejects. */
export async function decryptView(message: Message, chatId: number): Promise<Message> {
  let plain = await plainOf(message, chatId);
  const { url, mime, fk, fiv = '' } = filesOf(plain) as StoredFile & Partial<FileKey>;
  if (url && fk)
    try {
      filesOf(plain).url = await decryptBlobUrl(url, fk, fiv, mime);
    } catch {
      plain = UNAVAILABLE;
    }
  const { reply_to: reply } = message;
  // The words of the message that it answers travel along, encrypted as well.
  const reply_to = reply?.type === 'enc' && !reply.deleted ? { ...reply, ...(await plainOf(reply, chatId)) } : reply;
  const view = { ...message, ...plain, reply_to, __enc: true };
  // The content comes from the other device unchecked, so its fields are mended as those of any record.
  return checkMessage(view) ?? view;
}
