import { kindName, ofAllParts } from '#common/chats/kindname';
import { quoted } from '#common/format';
import type { Chat } from '#common/types';
import { leaveChat } from '#core/chats/chats';
import { confirmDlg } from '#kit/dialog';
import { askChatCode } from '#screens';
import { owedText } from './owed';

async function ask(chat: Chat): Promise<boolean | null> {
  const { role, type, server, title } = chat;
  if (type === 'private') return confirmDlg('Вы уверены?', 'История будет удалена у вас.', 'Удалить', true);
  if (type === 'secret') return confirmDlg('Вы уверены?', 'Это действие нельзя отменить.', 'Удалить', true);
  if (role === 'owner') {
    const parts = ofAllParts(chat);
    const [name, all] = parts ? [` ${kindName(chat).whom} ${quoted(title)}`, `Сообщения${parts}`] : ['', 'Все сообщения'];
    return confirmDlg(`Удалить${name} навсегда?`, `${all} будут удалены для всех участников.${await owedText(chat)}`, 'Удалить', true);
  }
  if (server) return confirmDlg(`Покинуть ${quoted(title)}?`, 'Вернуться можно будет по приглашению.', 'Покинуть', true);
  return confirmDlg(chat.forum ? `Выйти из группы ${quoted(title)}?` : 'Выйти?', '', 'Выйти', true);
}

/** Asks for the code of a protected chat before it is lost. Undefined for other chats, null when the user cancels. */
export const codeToLose = async ({ locked, hidden }: Chat, text: string): Promise<string | null | undefined> =>
  locked || hidden ? askChatCode(text) : undefined;

/**
 * Asks, then leaves or deletes a chat. The owner's group or channel is deleted for everybody. `agreed` is the answer to a
 * question of the caller's own.
 */
export async function leaveAsked(chat: Chat, agreed = ask(chat)): Promise<void> {
  // If somebody becomes the owner while the question is open, they have agreed to leave, not to delete the chat for everybody.
  const forAll = chat.role === 'owner' && chat.type !== 'private' && chat.type !== 'secret';
  if (!(await agreed)) return;
  const pin = await codeToLose(chat, 'Удалить защищённый чат');
  if (pin !== null) await leaveChat(chat.id, forAll, pin);
}
