/*
 * Asks for an optional comment, sends the repost from inside the dialog, and shows a toast unless
 * the dialog ends with null.
 */
import { LENGTHS } from '#common/limits';
import type { Message } from '#common/types';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { promptDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

const resend = resender();

export async function repost({ id }: Message): Promise<void> {
  // `resend` gets the id and text together, and supplies the key.
  const send = (text: string) => resend([id, text], (key) => api.post(`/api/messages/${id}/repost`, { text, key }));
  const said = await promptDlg('Репост в ленту', '', 'Ваш комментарий (необязательно)', true, LENGTHS.post, send);
  if (said !== null) toast('Опубликовано в ленте ✨');
}
