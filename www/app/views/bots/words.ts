/*
 * Holds the texts about bots as two tables of one shape, and decides who may add a bot. `wordsOf`
 * picks a table by the chat's type alone, while `canAddTo` goes by membership, role and rights.
 */
import type { Chat } from '#common/types';

/** Texts that differ between groups and channels. */
interface Words {
  /** What bots can do there. */
  about: string;
  /**
   * The genitive, to follow a noun; `into` below is the accusative, to follow «в».
   */
  of: string;
  into: string;
  none: string;
  pick: string;
  search: string;
  /**
   * Abbreviated, so it suits a number of any size without a plural form.
   */
  people: string;
  future: string;
  noRight: string;
}

const GROUP: Words = {
  about:
    'Бот-администратор может приветствовать новичков, удалять спам, ограничивать и блокировать нарушителей, закреплять сообщения и менять оформление группы.',
  of: 'группы',
  into: 'группу',
  none: 'В группе пока нет ботов',
  pick: 'Бот для группы',
  search: 'Поиск групп',
  people: 'участн.',
  future: 'будет администратором группы',
  noRight: 'Нет права назначать администраторов',
};

const CHANNEL: Words = {
  about: 'В канал бот добавляется администратором: он сможет публиковать посты с кнопками, изменять и удалять публикации.',
  of: 'канала',
  into: 'канал',
  none: 'В канале пока нет ботов',
  pick: 'Бот для канала',
  search: 'Поиск каналов',
  people: 'подписч.',
  future: 'будет администратором канала',
  noRight: 'Добавлять ботов в канал может владелец или админ с правом «Назначать администраторов»',
};

/**
 * Any type but a channel gets the group's texts, without an error.
 */
export const wordsOf = ({ type }: Pick<Chat, 'type'>): Words => (type === 'channel' ? CHANNEL : GROUP);

/** Whether the user may add bots to a group or channel. */
export const canAddTo = ({ type, member, role, my_rights: rights }: Chat): boolean =>
  (type === 'group' || type === 'channel') &&
  member !== false &&
  (role === 'owner' || (role === 'admin' && !!rights?.invite_users && (type === 'group' || !!rights.add_admins)));
