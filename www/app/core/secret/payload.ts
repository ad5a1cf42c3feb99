import { filesOf } from '#common/messages/content';
import type { Chat, Me, Message, MessageType, ReplyRef, StickerMedia, UploadResult } from '#common/types';
import { isOwnWords } from '../messages/unsealed';
import type { UploadProgress, upload } from '../net/upload';
import { checkMessage } from '../records';
import { state } from '../state';
import { authorOf, believed, countedOnce } from './believed';
import { encryptFor, type SecretPayload, sealOf } from './envelope';
import { encryptBlob, type FileKey } from './files';
import { soundMedia, withFile } from './media';
import { hasNewKey } from './newkeys';

/** The allowed types of secret messages. Others, such as a payment receipt, would be forged by the sender. */
const KINDS: MessageType[] = ['text', 'sticker', 'image', 'gif', 'video', 'file', 'voice', 'videonote'];

/** Encrypts a message for the other person of a secret chat. */
export async function secretPayload(chat: Pick<Chat, 'id' | 'peer'>, payload: SecretPayload): Promise<string> {
  return encryptFor(state.me as Me, chat.peer?.id ?? 0, chat.id, payload);
}

/** Uploads an encrypted file, and returns what the message must contain to open it. */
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

/** The text and media of an encrypted message, or the reason why it can't be read. */
export type Plain = Pick<Message, 'type' | 'text' | 'media'>;

const closed = (reason: string): Plain => ({ type: 'text', text: `🔒 ${reason}`, media: null });

/** Shown when the file can't be loaded. The next try may succeed. */
export const UNAVAILABLE = closed('Файл недоступен');

/** The addresses of uploaded files. Any other address could tell the sender who reads the message, and when. */
const UPLOADED = /^\/uploads\/[\w-]+(?:\.\w+)?$/;

function plainOf(payload: SecretPayload | { error: string }): Plain {
  if ('error' in payload) return closed(payload.error);
  const { t = 'text', text: words = '', media } = payload;
  if (!KINDS.includes(t)) return { type: 'text', text: words, media: null };
  const sound = soundMedia(media);
  const { url, preview } = filesOf({ media: sound }) as StickerMedia;
  if ([url, preview].some((address) => address && !UPLOADED.test(address))) return UNAVAILABLE;
  return { type: t, text: words, media: sound };
}

/**
 * The answered message with its decrypted text, and the name of whoever has sealed it. Null when the message answers nothing of the
 * kind.
 */
async function quoteOf(reply: ReplyRef, chatId: number, re?: string | null): Promise<ReplyRef | null> {
  if (reply.deleted || reply.type !== 'enc') return reply.deleted || isOwnWords(reply) ? reply : null;
  const payload = await countedOnce(reply, chatId);
  if ('error' in payload) return { ...reply, quote: null, ...plainOf(payload) };
  if (re !== undefined && re !== sealOf(payload).mark) return null;
  return { ...reply, quote: null, sender_name: authorOf(payload, chatId)?.name ?? reply.sender_name, ...plainOf(payload) };
}

/** Decrypts a message for display. The received record isn't changed. Never rejects. */
export async function decryptView(message: Message, chatId: number): Promise<Message> {
  const payload = await believed(message, chatId);
  const plain = await withFile(plainOf(payload)).catch(() => UNAVAILABLE);
  const { id, reply_to: reply } = message;
  const sound = 'error' in payload ? null : payload;
  const new_key = !!sound && !!id && (await hasNewKey(chatId, id, sealOf(sound).key));
  const reply_to = sound && reply && (await quoteOf(reply, chatId, sound.re));
  const view = { ...message, ...plain, reply_to, new_key, __enc: true };
  // The content comes unchecked from the other device.
  return checkMessage(view) ?? view;
}
