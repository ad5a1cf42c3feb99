/*
 * Starts a secret chat with a person: checks that the device supports it, asks for confirmation,
 * prepares the encryption, creates the chat on the service and opens it.
 */
import type { Chat, User } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { hasNative } from '#core/platform';
import { e2eSupported, initE2E } from '#core/secret/devicekey';
import { state } from '#core/state';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { stillWanted } from '#kit/pages';
import { toast } from '#kit/toast';
import { openChat } from '#screens';

export async function startSecretChat({ id, name }: User): Promise<void> {
  if (!e2eSupported()) return void toast('Секретные чаты доступны в приложении Vantiro для Android');
  // Screenshots are mentioned only where the platform has `setSecure`.
  const kept = `Их нельзя переслать${hasNative('setSecure') ? ', а скриншоты в приложении запрещены' : ''}.`;
  const text = `Сообщения с ${name} будут зашифрованы на ваших устройствах. ${kept} Чат доступен только на этом устройстве.`;
  if (!(await confirmDlg('Секретный чат', text, 'Начать'))) return;
  // Taken before the slow steps, so a user who has moved on meanwhile isn't pulled into the chat.
  // It is still added to the known chats.
  const wanted = stillWanted();
  await initE2E(state.me);
  try {
    const chat = upsertChat(await api.post<Chat>('/api/secret', { user_id: id }));
    if (wanted()) await openChat(chat.id);
  } catch (error) {
    showError(error);
  }
}
