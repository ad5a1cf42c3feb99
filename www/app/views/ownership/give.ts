/*
 * Hands a chat over in two steps: the user picks a member, then types the chat's name in a dialog
 * that sends the request. The chat in the answer replaces the one in the list, so the user's
 * changed role shows at once.
 */
import { quoted } from '#common/format';
import type { Chat } from '#common/types';
import { pickMember } from '#components/members';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { resender } from '#core/net/resend';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/** Makes a member the owner, after the user has typed the chat's name. Returns whether that happened. */
export async function giveAway(chat: Chat): Promise<boolean> {
  const member = await pickMember(chat, {
    title: 'Новый владелец',
    search: 'Поиск участника',
    // An owner can't be made owner again, and a bot can't own a chat.
    fits: ({ role, is_bot }) => role !== 'owner' && !is_bot,
    sub: ({ role, username }) => (role === 'admin' ? 'администратор' : username ? `@${username}` : 'участник'),
    nobody: 'Других участников нет',
  });
  if (!member) return false;
  const { name, id: user_id } = member;
  // Made once for the dialog, outside `send`: if an answer is lost, pressing again with the same
  // name repeats the request under the same key.
  const resend = resender();
  const confirmed = await modal<string>({
    title: `Передать ${quoted(chat.title)}?`,
    text: `${name} станет владельцем. Чтобы подтвердить, введите название.`,
    html: field('confirm', chat.title),
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Передать',
        cls: 'danger',
        // The service compares the name.
        collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value,
        // When this rejects, the dialog stays open with the error, and the name can be corrected.
        async send(confirm) {
          const path = `/api/chats/${chat.id}/ownership`;
          const answer = await resend(confirm, (key) => api.post<{ chat: Chat }>(path, { user_id, confirm, key }));
          haptic(30);
          toast(`👑 ${name} теперь владелец`);
          upsertChat(answer.chat);
        },
      },
    ],
  });
  // "Отмена" gives null.
  return confirmed !== null;
}
