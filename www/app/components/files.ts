import { filesOf, isKind } from '#common/messages/content';
import type { Message } from '#common/types';
import { mediaUrl } from '#core/address';
import { isMe } from '#core/state';
import { confirmDlg } from '#kit/dialog';
import { saveFile } from '#kit/outside';
import { toast } from '#kit/toast';
import { canOpen, openOffice } from '#screens';

let asking = false;

/** The gate in front of every road that opens, saves or edits a file. False when the file must stay closed. */
export async function mayOpen(message: Message): Promise<boolean> {
  const { virus, warn } = filesOf(message);
  if (virus) {
    toast('Файл заблокирован: найден вирус');
    return false;
  }
  if (!warn || isMe(message.sender)) return true;
  // A fast second tap is no second question.
  if (asking) return false;
  asking = true;
  const answer = await confirmDlg('Опасный файл', `${warn}. Скачать всё равно?`, 'Скачать', true);
  asking = false;
  return !!answer;
}

/** Whether the built-in editors open what the message carries. */
export const isDocument = (message: Message): boolean => isKind(message, 'file') && canOpen(message.media?.name);

/** Opens a document in its editor, and saves any other file. `onSend` sends a changed document back. */
export async function openFile(message: Message, onSend?: (file: Blob, name: string) => Promise<void>): Promise<void> {
  if (!(await mayOpen(message))) return;
  const { url, name = '' } = filesOf(message);
  const { chat_id: chat, topic_id: topic, __enc: secret } = message;
  // Nothing of a secret chat lies on the device in the clear.
  if (isDocument(message)) await openOffice({ name, url: mediaUrl(url), onSend, place: chat && !secret ? { chat, topic } : undefined });
  else await saveFile(mediaUrl(url), name);
}
