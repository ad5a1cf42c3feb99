import { api } from '#core/api';
import { resender } from '#core/resend';
import type { Message } from '#core/types';
import { showError } from '#kit/actions';
import { promptDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

const resend = resender();

export async function repost({ id }: Message): Promise<void> {
  const text = await promptDlg('Репост в ленту', '', 'Ваш комментарий (необязательно)', true, 5000);
  if (text === null) return;
  try {
    await resend([id, text], (key) => api.post(`/api/messages/${id}/repost`, { text, key }));
    toast('Опубликовано в ленте ✨');
  } catch (error) {
    showError(error);
  }
}
