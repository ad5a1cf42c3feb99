/*
 * Sends a nickname to the service, then fetches the chat again and redraws the server, so that the
 * page is drawn from fresh data.
 */
import { api } from '#core/api';
import { fetchChat } from '#core/chats';
import { isMe } from '#core/state';
import { promptDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import type { ServerBase } from './base';

/** Asks what somebody is to be called on a server. */
export async function editNick(server: ServerBase, userId: number, old: string, name: string): Promise<void> {
  const title = isMe({ id: userId }) ? 'Мой ник на сервере' : `Ник для ${name}`;
  const nick = await promptDlg(title, old, 'Пусто — обычное имя', false, 32);
  // An empty answer isn't null, so it goes on to the request and removes the nick.
  if (nick === null) return;
  await api.post(`/api/chats/${server.chat.id}/members/${userId}/nick`, { nick });
  toast(nick ? 'Ник сохранён' : 'Ник убран');
  server.chat = await fetchChat(server.chat.id);
  server.render();
}
