/*
 * Connects messages and the attach menu with people: sending a contact, money or a gift, opening
 * profiles from a bubble, calling back, and restricting a member. Sending a contact posts from
 * here, while the other actions hand over to screens. The message actions test the person's id or
 * the peer first, so a press without one does nothing.
 */
import type { Message } from '#common/types';
import { pickUsers } from '#components/pickers';
import { postToChat } from '#core/chats/opentopics';
import { onMessage } from '#core/messages/messages';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';
import { isMe } from '#core/state';
import { toast } from '#kit/toast';
import { muteMember, openPrivate, openUser, sendGift, sendTransfer, startCall } from '#screens';
import type { Feature } from '../feature';
import { showReaders } from '../menu/readers';
import type { ChatView } from '../view';

/**
 * Shared by the calls of `sendContact`, not made anew in each, so what it keeps between attempts
 * outlasts a single call.
 */
const resend = resender();

async function sendContact({ id }: ChatView): Promise<void> {
  // No answer from the picker becomes an empty list, which leaves `user` undefined and ends the
  // call below.
  const [user] = (await pickUsers({ title: 'Отправить контакт', multiple: false })) ?? [];
  if (!user) return;
  const { id: user_id, name, username, avatar, color } = user;
  const media = { user_id, name, username: username ?? undefined, avatar: avatar ?? undefined, color };
  // `resend` supplies the key, and `inLine` runs the request under this chat's id. The posted
  // message reaches `onMessage` after the answer; if the request fails, that step is skipped and
  // the error goes to the caller.
  onMessage(await resend([id, media], (key) => inLine(id, () => postToChat(id, { type: 'contact', media, key }))), true);
}

export const feature: Feature = {
  attachMenu: [
    { key: 'contact', icon: 'user', label: 'Контакт', run: sendContact },
    {
      key: 'transfer',
      icon: 'coins',
      label: 'Перевод',
      when: ({ withPerson }) => withPerson,
      // `peer!` leans on the `withPerson` condition above, as does the gift below.
      run: ({ peer }) => sendTransfer(peer!),
    },
    {
      key: 'gift',
      icon: 'gift',
      label: 'Подарок',
      when: ({ withPerson }) => withPerson,
      run: ({ peer }) => sendGift(peer!),
    },
  ],
  messageActs: {
    // People from an imported history have no account and ids below 0.
    sender: (_, { sender }) => sender && (sender.id > 0 ? openUser(sender.id) : toast('Этого человека ещё нет в Vantiro')),
    author: (_, { forward_from: from }) => from?.id && openUser(from.id),
    // Calls back in the same manner: with video if the earlier call had it, and without when
    // `media` is missing.
    call: ({ peer }, { media }: Message<'call'>) => peer && startCall(peer, !!media?.video),
    person: (_, { media }: Message<'contact'>) => media?.user_id && openUser(media.user_id),
    write: (_, { media }: Message<'contact'>) => media?.user_id && openPrivate(media.user_id),
  },
  messageMenu: [
    {
      key: 'readers',
      icon: 'checks',
      label: 'Кто прочитал',
      when: ({ chat }, { id, sender }) => isMe(sender) && chat.type === 'group' && id,
      run: (_, message) => showReaders(message),
    },
    {
      key: 'restrict',
      icon: 'block',
      label: 'Ограничить участника',
      // Admins don't get the entry on their own messages. The `sender` test also backs the
      // `sender!` below.
      when: ({ chat, isAdmin }, { sender }) => isAdmin && chat.type === 'group' && sender && !isMe(sender),
      run: ({ chat }, { sender }) => muteMember(chat, sender!),
    },
  ],
};
