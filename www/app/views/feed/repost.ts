import { api } from '#core/api';
import type { Message } from '#core/types';
import { showError } from '#kit/actions';
import { promptDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

export async function repost({ id }: Message): Promise<void> {
  const text = await promptDlg('Репост в ленту', '', 'Ваш комментарий (необязательно)', true, 5000);
  if (text === null) return;
  try {
    await api.post(`/api/messages/${id}/repost`, { text });
    toast('Опубликовано в ленте ✨');
  } catch (error) {
    showError(error);
  }
}
