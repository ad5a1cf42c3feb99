/**
 * All rights in groups, channels and servers: their names, who has them, and where they apply. `service/chats/rights.ts` applies
 * them.
 */

/** A right that an administrator can be given. */
interface Office {
  label: string;
  /** Whether new administrators get it by default. */
  usual: 0 | 1;
  /** The only kind of chat where it applies. */
  only?: 'channel' | 'group' | 'server';
}

const OFFICES = {
  change_info: { label: 'Изменять профиль и настройки', usual: 1 },
  post_messages: { label: 'Публиковать', usual: 1, only: 'channel' },
  edit_messages: { label: 'Изменять чужие публикации', usual: 1, only: 'channel' },
  delete_messages: { label: 'Удалять сообщения', usual: 1 },
  ban_users: { label: 'Блокировать и ограничивать', usual: 1 },
  invite_users: { label: 'Приглашать людей', usual: 1 },
  pin_messages: { label: 'Закреплять сообщения', usual: 1 },
  manage_calls: { label: 'Управлять звонками', usual: 1, only: 'group' },
  manage_nicks: { label: 'Менять ники участников', usual: 1, only: 'server' },
  manage_roles: { label: 'Управлять ролями', usual: 0 },
  add_admins: { label: 'Назначать администраторов', usual: 0 },
} satisfies Record<string, Office>;

export type AdminRight = keyof typeof OFFICES;

/** The rights that administrators are given one by one. Each includes the rights below that name it in `admins`. */
export const ADMIN_RIGHTS: Record<AdminRight, Office> = OFFICES;

/** The sections on the pages of a server. */
type Section = 'Полный доступ' | 'Управление сервером' | 'Участники' | 'Каналы' | 'Голосовые каналы' | 'Администраторы';

interface Declared {
  label: string;
  hint?: string;
  /** Which administrators have it: all, those who may write there, or those with this right from `ADMIN_RIGHTS`. */
  admins: AdminRight | 'all' | 'writers' | 'none';
  /** Whether members of a server have it by default. */
  server?: 0 | 1;
  /** The default in a group. `always` and `never` can't be changed there. */
  group?: 0 | 1 | 'always' | 'never';
  /** The kinds of server channels that can give or deny it. */
  channels?: 'text' | 'voice' | 'both' | 'none';
  /** Whether it lets somebody be read or heard: silenced members and unproven newcomers lose it. */
  heard?: boolean;
}

const within = <const R extends Record<string, Declared>>(section: Section, rights: R) =>
  Object.fromEntries(Object.entries(rights).map(([key, right]) => [key, { ...right, section }])) as {
    [K in keyof R]: R[K] & { section: Section };
  };

const FIRST = {
  ...within('Полный доступ', {
    administrator: { label: 'Администратор', hint: 'Все права во всех каналах, что бы там ни было запрещено', admins: 'none' },
  }),
  ...within('Управление сервером', {
    change_info: { label: 'Управлять сервером', hint: 'Название, обложка, правила, автомодерация, каталог', admins: 'change_info' },
    manage_channels: {
      label: 'Управлять каналами',
      hint: 'Создавать, изменять, удалять каналы и категории и их права',
      admins: 'change_info',
    },
    manage_roles: { label: 'Управлять ролями', hint: 'Создавать роли ниже своей и выдавать их', admins: 'manage_roles' },
    invite_users: { label: 'Управлять приглашениями', hint: 'Создавать и сбрасывать ссылки, принимать заявки', admins: 'invite_users' },
    manage_events: { label: 'Управлять событиями', hint: 'Создавать события и отменять чужие', admins: 'change_info' },
    manage_emoji: { label: 'Управлять эмодзи', hint: 'Загружать и удалять эмодзи сервера', admins: 'change_info' },
    view_audit: { label: 'Смотреть журнал действий', hint: 'Кто кого выгнал, что удалил и что поменял', admins: 'change_info' },
  }),
  ...within('Участники', {
    add_members: { label: 'Добавление участников', hint: 'Добавлять людей без приглашения', admins: 'invite_users', server: 1, group: 1 },
    change_nick: { label: 'Менять свой ник', hint: 'Называться на этом сервере по-своему', admins: 'all', server: 1, heard: true },
    manage_nicks: { label: 'Менять чужие ники', admins: 'manage_nicks' },
    timeout_members: { label: 'Тайм-аут', hint: 'Запретить участнику писать, ставить реакции и говорить на время', admins: 'ban_users' },
    kick_members: { label: 'Выгонять', hint: 'Человек сможет вернуться по приглашению', admins: 'ban_users' },
    ban_members: { label: 'Банить', hint: 'Человек не сможет вернуться', admins: 'ban_users' },
  }),
  ...within('Каналы', {
    view_channel: {
      label: 'Видеть канал',
      hint: 'Без этого права канала нет даже в списке',
      admins: 'all',
      server: 1,
      group: 'always',
      channels: 'both',
    },
    read_history: {
      label: 'Читать историю',
      hint: 'Видеть, что написали до вступления',
      admins: 'all',
      server: 1,
      group: 'always',
      channels: 'both',
    },
    send_messages: { label: 'Отправка сообщений', admins: 'writers', server: 1, group: 1, channels: 'both', heard: true },
    send_media: { label: 'Фото, видео и файлы', admins: 'writers', server: 1, group: 1, channels: 'both', heard: true },
    send_links: {
      label: 'Ссылки',
      hint: 'Ссылки на сайты в сообщениях',
      admins: 'writers',
      server: 1,
      group: 'always',
      channels: 'both',
      heard: true,
    },
    send_voice: { label: 'Голосовые и видеосообщения', admins: 'writers', server: 1, group: 'always', channels: 'text', heard: true },
    use_stickers: { label: 'Стикеры и GIF', admins: 'writers', server: 1, group: 'always', channels: 'text', heard: true },
    create_polls: { label: 'Опросы', admins: 'writers', server: 1, group: 'always', channels: 'text', heard: true },
    add_reactions: { label: 'Реакции', admins: 'all', server: 1, group: 'always', channels: 'both', heard: true },
    mention_all: {
      label: 'Упоминать всех',
      hint: 'Отметка @all приходит каждому',
      admins: 'all',
      group: 'always',
      channels: 'text',
      heard: true,
    },
    pin_messages: { label: 'Закрепление сообщений', admins: 'pin_messages', group: 0, channels: 'text', heard: true },
    delete_messages: { label: 'Удалять чужие сообщения', admins: 'delete_messages', channels: 'text' },
    bypass_slow: { label: 'Писать без ожидания', hint: 'Медленный режим не действует', admins: 'all', channels: 'text' },
  }),
  ...within('Голосовые каналы', {
    connect: { label: 'Подключаться', hint: 'Заходить в голосовые каналы', admins: 'all', server: 1, group: 'always', channels: 'voice' },
    speak: {
      label: 'Говорить',
      hint: 'Без этого права можно только слушать',
      admins: 'all',
      server: 1,
      group: 'always',
      channels: 'voice',
      heard: true,
    },
    video: { label: 'Включать камеру', admins: 'all', server: 1, group: 'always', channels: 'voice', heard: true },
    stream: { label: 'Показывать экран', admins: 'all', server: 1, group: 'always', channels: 'voice', heard: true },
    use_vad: {
      label: 'Говорить без кнопки',
      hint: 'Без этого права работает только режим рации',
      admins: 'all',
      server: 1,
      group: 'always',
      channels: 'voice',
    },
    priority_speaker: {
      label: 'Приоритетный голос',
      hint: 'Остальные становятся тише, пока человек говорит',
      admins: 'manage_calls',
      channels: 'voice',
    },
    set_voice_status: {
      label: 'Менять статус канала',
      hint: 'Короткая строка под голосовым каналом',
      admins: 'all',
      server: 1,
      group: 'always',
      channels: 'voice',
      heard: true,
    },
    start_calls: { label: 'Начинать групповые звонки', admins: 'manage_calls', group: 0, heard: true },
    mute_members: { label: 'Выключать микрофоны', hint: 'И отключать от голосового канала', admins: 'manage_calls', channels: 'voice' },
    deafen_members: { label: 'Отключать звук другим', admins: 'manage_calls', channels: 'voice' },
    move_members: { label: 'Перемещать между каналами', admins: 'manage_calls', channels: 'voice' },
  }),
  // Roles can't give these.
  ...within('Администраторы', {
    add_admins: { label: 'Назначать администраторов', admins: 'add_admins' },
    post_messages: { label: 'Публиковать', admins: 'post_messages' },
    edit_messages: { label: 'Изменять чужие публикации', admins: 'edit_messages' },
  }),
};

type First = keyof typeof FIRST;

/**
 * A right added after the first release. `was` names the right that it was part of: undeclared fields come from there, and in older
 * data whoever has that one gets the new one, too (`service/chats/newrights.ts`). With `null`, it is new for everybody, and all
 * fields are declared.
 */
type Later =
  ({ label: string; was: First } & Partial<Declared>) | ({ was: null; section: Section; hint?: string } & Required<Omit<Declared, 'hint'>>);

export const LATER = {} as const satisfies Record<string, Later>;

export type Right = First | keyof typeof LATER;

export const RIGHTS = {
  ...FIRST,
  ...Object.fromEntries(Object.entries<Later>(LATER).map(([key, right]) => [key, { ...(right.was && FIRST[right.was]), ...right }])),
} as Record<Right, Declared & { section: Section }>;

export const rightsWith = (fits: (right: Declared & { section: Section }) => boolean): Right[] =>
  (Object.keys(RIGHTS) as Right[]).filter((key) => fits(RIGHTS[key]));

type GroupOf<R> = R extends { group: infer G } ? G : R extends { was: infer W extends First } ? GroupOf<(typeof FIRST)[W]> : 'never';

/** Rights that the administrators of a group give or take for all members. */
export type GroupRight = { [K in Right]: [GroupOf<(typeof FIRST & typeof LATER)[K]>] extends [0 | 1] ? K : never }[Right];
export const GROUP_RIGHTS = rightsWith(({ group }) => group === 0 || group === 1) as GroupRight[];

/** Rights of which `my_perms` of a chat says whether the user has them, so that a button can go by it. */
export type ToldRight = GroupRight | keyof typeof LATER;
export const TOLD_RIGHTS = [...new Set([...GROUP_RIGHTS, ...Object.keys(LATER)])] as ToldRight[];

/** Rights that a server gives to everybody or to roles, by section. */
export const SERVER_RIGHTS: [title: string, keys: Right[]][] = [...new Set(Object.values(RIGHTS).map(({ section }) => section))]
  .filter((title) => title !== 'Администраторы')
  .map((title) => [title, rightsWith(({ section }) => section === title)]);

/** Rights that a channel can give or deny. */
export const CHANNEL_RIGHTS = rightsWith(({ channels = 'none' }) => channels !== 'none');

export const HINTS = Object.fromEntries(Object.entries(RIGHTS).flatMap(([key, { hint }]) => (hint ? [[key, hint]] : [])));
