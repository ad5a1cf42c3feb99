/*
 * Builds the "more" menu of a profile and runs what the user picks. Each item's value is a
 * function, so the sheet returns the action itself and showMore() calls it afterwards. People and
 * bots get different items around a common core of copying, sharing, blocking and reporting.
 * Saving or removing a contact ends in `contacts:changed`, on which an open profile loads itself
 * again.
 */
import { shareToChats } from '#components/pickers';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { postText } from '#core/messages/outbox';
import { inTurn } from '#core/wishes';
import { copyText } from '#kit/clipboard';
import { type ActionItem, actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { addBotToChat, openMusic, reportSheet, sendGift, sendTransfer, startSecretChat, toggleBlock } from '#screens';
import { editContact } from './contact';
import type { Profile } from './profile';

/**
 * The functions run after the choice, not while the list is built, so drawing the menu has no
 * effects.
 */
type Choice = ActionItem<() => unknown>;

/** Actions that a block switches off. */
const forOpen = (profile: Profile): Choice[] => {
  // Only the gift is given a callback that reloads the profile, so that its new state is fetched
  // afterwards.
  const { user } = profile;
  return [
    { label: 'Перевести рубли', icon: 'coins', value: () => sendTransfer(user) },
    { label: 'Отправить подарок', icon: 'gift', value: () => sendGift(user, () => void profile.reload()) },
    { label: 'Начать секретный чат', icon: 'lock', value: () => startSecretChat(user) },
    { label: 'Музыка', icon: 'music', value: () => openMusic(user) },
  ];
};

const forPerson = (profile: Profile): Choice[] => {
  const { user } = profile;
  // For a blocked person the four actions of forOpen() are gone, but the contact can still be
  // edited.
  return [
    ...(user.i_blocked ? [] : forOpen(profile)),
    {
      label: user.contact ? 'Изменить контакт' : 'Добавить в контакты',
      sub: user.contact && user.real_name ? `Настоящее имя: ${user.real_name}` : undefined,
      icon: 'userEdit',
      // No reload is passed here, because editContact() announces the change on the bus.
      value: () => editContact(user),
    },
  ];
};

const forBot = ({ user }: Profile): (Choice | false)[] => [
  { label: 'Добавить в группу', icon: 'users', value: () => addBotToChat(user, 'group') },
  { label: 'Добавить в канал', icon: 'megaphone', value: () => addBotToChat(user, 'channel') },
];

async function forgetContact(id: number): Promise<void> {
  // Uses the same key as saving in editContact(). If the request fails, the await throws, so
  // neither the toast nor the event reports a removal that didn't happen.
  await inTurn(`contact ${id}`, () => api.del(`/api/contacts/${id}`));
  toast('Удалён из контактов');
  bus.emit('contacts:changed');
}

/** The "more" menu of a profile. */
export async function showMore(profile: Profile): Promise<void> {
  const { id, user } = profile;
  const { name, username, is_bot, i_blocked } = user;
  const login = `@${username}`;
  // `!!` turns a missing contact or username into false, so no undefined or empty string gets into
  // the list.
  const run = await actionSheet<() => unknown>([
    ...(is_bot ? [] : forPerson(profile)),
    !!user.contact && { label: 'Удалить из контактов', icon: 'userX', value: () => forgetContact(id) },
    !!username && { label: `Скопировать ${login}`, icon: 'copy', value: () => copyText(login) },
    ...(is_bot ? forBot(profile) : []),
    {
      label: 'Поделиться контактом',
      icon: 'share',
      value: () => shareToChats((chat) => postText(chat.id, { type: 'text', text: `👤 ${name}${username ? `\n${login}` : ''}` })),
    },
    {
      label: i_blocked ? 'Разблокировать' : 'Заблокировать',
      icon: i_blocked ? 'unlock' : 'block',
      danger: !i_blocked,
      // Passes on whether the person is blocked now, as read when the menu was opened, which also
      // matches the item's label.
      value: () => toggleBlock(user, !!i_blocked),
    },
    { label: 'Пожаловаться', icon: 'flag', danger: true, value: () => reportSheet('user', id, name) },
  ]);
  // Closing the sheet without a choice gives nothing to run. The await lets a failed action reach
  // the caller of showMore().
  await run?.();
}
