/*
 * Asks for a nickname, saves it from within the dialog and then refreshes the server's chat record
 * and its page. The old nickname is the start value, and the name serves just for the title when
 * the member is someone else.
 */
import { LENGTHS } from '#common/limits';
import { setNick } from '#components/nick';
import { fetchChat } from '#core/chats/chats';
import { isMe } from '#core/state';
import { ifChanged, promptDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import type { ServerBase } from '../base';

/** Edits a member's nickname on the server. */
export async function editNick(server: ServerBase, userId: number, old: string, name: string): Promise<void> {
  const title = isMe({ id: userId }) ? 'Мой ник на сервере' : `Ник для ${name}`;
  const send = ifChanged(old, (text) => setNick(server.chat.id, userId, text));
  const nick = await promptDlg(title, old, 'Пусто — обычное имя', false, LENGTHS.nick, send);
  // Null means that the dialog was cancelled. An empty string is a real answer: it removes the
  // nickname.
  if (nick === null) return;
  toast(nick ? 'Ник сохранён' : 'Ник убран');
  server.chat = await fetchChat(server.chat.id);
  server.render();
}
