import { filesOf, isKind } from '#common/messages/content';
import type { Message } from '#common/types';
import { mediaUrl } from '#core/address';
import { isMe } from '#core/state';
import { confirmDlg } from '#kit/dialog';
import { saveFile } from '#kit/outside';
import { toast } from '#kit/toast';
import { canOpen, openOffice } from '#screens';

let asking = false;

/** Call this before a file is opened, saved or edited. Returns false when it must stay closed. */
export async function mayOpen(message: Message): Promise<boolean> {
  const { virus, warn } = filesOf(message);
  if (virus) {
    toast('Файл заблокирован: найден вирус');
    return false;
  }
  if (!warn || isMe(message.sender)) return true;
  // A fast second tap must not ask again.
  if (asking) return false;
  asking = true;
  const answer = await confirmDlg('Опасный файл', `${warn}. Скачать всё равно?`, 'Скачать', true);
  asking = false;
  return !!answer;
}

/** Whether the built-in editors can open the file. */
export const isDocument = (message: Message): boolean => isKind(message, 'file') && canOpen(message.media?.name);

/** Opens a document in its editor, and saves any other file. `onSend` sends the changed document. */
export async function openFile(message: Message, onSend?: (file: Blob, name: string) => Promise<void>): Promise<void> {
  if (!(await mayOpen(message))) return;
  const { url, name = '' } = filesOf(message);
  const { chat_id: chat, topic_id: topic, __enc: secret } = message;
  // Files of secret chats must not be kept on the device unencrypted.
  if (isDocument(message)) await openOffice({ name, url: mediaUrl(url), onSend, place: chat && !secret ? { chat, topic } : undefined });
  else await saveFile(mediaUrl(url), name);
}
