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

/** The code that a protected chat asks for before anything of it is lost: nothing for others, null when the user gives up. */
export const codeToLose = async ({ locked, hidden }: Chat, text: string): Promise<string | null | undefined> =>
  locked || hidden ? askChatCode(text) : undefined;

/** Asks, and leaves a chat or deletes it, a protected one for its code. With its owner, a group or channel goes for everybody. Who has a question of their own passes its answer. */
export async function leaveAsked(chat: Chat, agreed = ask(chat)): Promise<void> {
  // Somebody may become the owner while the question stands: they have agreed to leave, not to take the chat from all.
  const forAll = chat.role === 'owner' && chat.type !== 'private' && chat.type !== 'secret';
  if (!(await agreed)) return;
  const pin = await codeToLose(chat, 'Удалить защищённый чат');
  if (pin !== null) await leaveChat(chat.id, forAll, pin);
}
