import { api } from '#core/api';
import { fmt, pluralForm } from '#core/format';
import type { Message } from '#core/types';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { sourceOf } from './offers';

async function end(path: string, question: string): Promise<void> {
  if (await confirmDlg(question, '', 'Да', true)) await api.post(path).catch(showError);
}

/** The buyer refuses a chat, or the seller keeps it. */
export const endSale = ({ media }: Message<'chat_sale'>, question: string): Promise<void> =>
  end(`/api/chat-sales/${media?.sale_id}/cancel`, question);

/** One of the two doesn't want the history, after all. */
export const endImport = ({ media }: Message<'import_req'>, question: string): Promise<void> =>
  end(`/api/import/requests/${media?.req_id}/decline`, question);

export async function takeHistory(message: Message<'import_req'>): Promise<void> {
  const media = message.media ?? {};
  const text = `${fmt(media.count)} ${pluralForm(media.count ?? 0, 'сообщение появится', 'сообщения появятся', 'сообщений появятся')} в этом чате у вас обоих. Ваши сообщения из ${sourceOf(media)} будут от вашего имени.`;
  if (!(await confirmDlg('Перенести историю?', text, 'Подтвердить'))) return;
  toast('Переносим историю…');
  try {
    await api.post(`/api/import/requests/${media.req_id}/accept`, {}, { once: true, held: true });
    toast('История перенесена 📥');
  } catch (error) {
    showError(error);
  }
}
