/**
 * What can be allowed in chats, in words for those who allow it. Each right stands here once: whoever asks for one names
 * it, `chats/rights.ts` knows who has it.
 */
const NAMES = {
  administrator: ['Администратор', 'Все права во всех каналах, что бы там ни было запрещено'],

  change_info: ['Управлять сервером', 'Название, обложка, правила, автомодерация, каталог'],
  manage_channels: ['Управлять каналами', 'Создавать, изменять, удалять каналы и категории и их права'],
  manage_roles: ['Управлять ролями', 'Создавать роли ниже своей и выдавать их'],
  invite_users: ['Управлять приглашениями', 'Создавать и сбрасывать ссылки, принимать заявки'],
  manage_events: ['Управлять событиями', 'Создавать события и отменять чужие'],
  manage_emoji: ['Управлять эмодзи', 'Загружать и удалять эмодзи сервера'],
  view_audit: ['Смотреть журнал действий', 'Кто кого выгнал, что удалил и что поменял'],

  add_members: ['Добавление участников', 'Добавлять людей без приглашения'],
  change_nick: ['Менять свой ник', 'Называться на этом сервере по-своему'],
  manage_nicks: ['Менять чужие ники', ''],
  timeout_members: ['Тайм-аут', 'Запретить участнику писать, ставить реакции и говорить на время'],
  kick_members: ['Выгонять', 'Человек сможет вернуться по приглашению'],
  ban_members: ['Банить', 'Человек не сможет вернуться'],

  view_channel: ['Видеть канал', 'Без этого права канала нет даже в списке'],
  read_history: ['Читать историю', 'Видеть, что написали до вступления'],
  send_messages: ['Отправка сообщений', ''],
  send_media: ['Фото, видео и файлы', ''],
  send_links: ['Ссылки', 'Ссылки на сайты в сообщениях'],
  send_voice: ['Голосовые и видеосообщения', ''],
  use_stickers: ['Стикеры и GIF', ''],
  create_polls: ['Опросы', ''],
  add_reactions: ['Реакции', ''],
  mention_all: ['Упоминать всех', 'Отметка @all приходит каждому'],
  pin_messages: ['Закрепление сообщений', ''],
  delete_messages: ['Удалять чужие сообщения', ''],
  bypass_slow: ['Писать без ожидания', 'Медленный режим не действует'],

  connect: ['Подключаться', 'Заходить в голосовые каналы'],
  speak: ['Говорить', 'Без этого права можно только слушать'],
  video: ['Включать камеру', ''],
  stream: ['Показывать экран', ''],
  use_vad: ['Говорить без кнопки', 'Без этого права работает только режим рации'],
  priority_speaker: ['Приоритетный голос', 'Остальные становятся тише, пока человек говорит'],
  set_voice_status: ['Менять статус канала', 'Короткая строка под голосовым каналом'],
  start_calls: ['Начинать групповые звонки', ''],
  mute_members: ['Выключать микрофоны', 'И отключать от голосового канала'],
  deafen_members: ['Отключать звук другим', ''],
  move_members: ['Перемещать между каналами', ''],
} satisfies Record<string, [label: string, hint: string]>;

/** Those that only administrators have: no role gives them. */
type OfAdmins = 'add_admins' | 'post_messages' | 'edit_messages';

/**
 * The keys come from `NAMES` itself, which `satisfies` checks without widening, so a misspelt
 * right in one of the typed lists below fails to compile. The three of `OfAdmins` are joined in
 * here because they have no label or hint: they can stand in `ADMIN_RIGHTS`, as `post_messages`
 * does, but not in the lists for groups and servers.
 */
export type Right = keyof typeof NAMES | OfAdmins;

/**
 * Takes a narrower type than `Right` on purpose of safety at run time: `add_admins`, for one, has
 * no entry in `NAMES`, and reading `[0]` of a missing entry would throw. A caller that holds a
 * `Right` must rule out those of `OfAdmins` first. For example, `ban_members` gives 'Банить'.
 */
export const labelOf = (right: keyof typeof NAMES): string => NAMES[right][0];
/**
 * Hints by right, leaving out each right whose hint is empty, so looking such a one up gives
 * undefined although the type promises a string. `flatMap` removes one level of arrays: `[[key,
 * hint]]` leaves one pair for `fromEntries`, and `[]` leaves nothing. With a bare `[key, hint]`
 * the key and the hint would come loose from each other. The object is built anew at each call.
 */
export const hintsOf = (): Record<string, string> =>
  Object.fromEntries(Object.entries(NAMES).flatMap(([key, [, hint]]) => (hint ? [[key, hint]] : [])));

/**
 * The rights that have words to show. Typing the lists for groups and servers with this instead of
 * `Right` keeps out the rights that no role gives, and lets each key of those lists go to
 * `labelOf` without a check. `CHANNEL_RIGHTS` is cut from the server's list by position, from
 * index 3 on, so a new section put before the channels would shift what channels can decide.
 */
type Named = keyof typeof NAMES;

/** In groups, which rights everybody gets and roles can give. */
export const GROUP_RIGHTS: Named[] = ['send_messages', 'send_media', 'add_members', 'pin_messages', 'start_calls'];

/** The rights of a server, as its pages list them. */
export const SERVER_RIGHTS: [title: string, keys: Named[]][] = [
  ['Полный доступ', ['administrator']],
  [
    'Управление сервером',
    ['change_info', 'manage_channels', 'manage_roles', 'invite_users', 'manage_events', 'manage_emoji', 'view_audit'],
  ],
  ['Участники', ['add_members', 'change_nick', 'manage_nicks', 'timeout_members', 'kick_members', 'ban_members']],
  [
    'Каналы',
    [
      ...(['view_channel', 'read_history', 'send_messages', 'send_media', 'send_links', 'send_voice', 'use_stickers'] as const),
      ...(['create_polls', 'add_reactions', 'mention_all', 'pin_messages', 'delete_messages', 'bypass_slow'] as const),
    ],
  ],
  [
    'Голосовые каналы',
    [
      ...(['connect', 'speak', 'video', 'stream', 'use_vad', 'priority_speaker', 'set_voice_status'] as const),
      ...(['start_calls', 'mute_members', 'deafen_members', 'move_members'] as const),
    ],
  ],
];

/** What a channel can give or take: the last two lists, but for calls, which belong to no channel. */
export const CHANNEL_RIGHTS: Named[] = SERVER_RIGHTS.slice(3).flatMap(([, keys]) => keys.filter((key) => key !== 'start_calls'));

/** What an administrator can be given, with the rights that it stands for. */
export const ADMIN_RIGHTS = {
  change_info: ['Изменять профиль и настройки', ['change_info', 'manage_channels', 'manage_events', 'manage_emoji', 'view_audit']],
  post_messages: ['Публиковать', ['post_messages']],
  edit_messages: ['Изменять чужие публикации', ['edit_messages']],
  delete_messages: ['Удалять сообщения', ['delete_messages']],
  ban_users: ['Блокировать и ограничивать', ['timeout_members', 'kick_members', 'ban_members']],
  invite_users: ['Приглашать людей', ['invite_users', 'add_members']],
  pin_messages: ['Закреплять сообщения', ['pin_messages']],
  manage_calls: ['Управлять звонками', ['start_calls', 'mute_members', 'deafen_members', 'move_members', 'priority_speaker']],
  manage_nicks: ['Менять ники участников', ['manage_nicks']],
  manage_roles: ['Управлять ролями', ['manage_roles']],
  add_admins: ['Назначать администраторов', ['add_admins']],
} satisfies Record<string, [label: string, rights: Right[]]>;

/**
 * These are keys of a choice offered for administrators, not rights to check: `ban_users` and
 * `manage_calls` aren't in `Right` at all. Translate them through the second item of each entry,
 * as `ban_users` stands for `timeout_members`, `kick_members` and `ban_members`. Some names exist
 * in both types with a different reach: `change_info` here brings five rights, among them
 * `manage_channels`. A key added above also enters `ADMIN_DEFAULTS`, switched on unless it is
 * excluded there by name.
 */
export type AdminRight = keyof typeof ADMIN_RIGHTS;

/** What a new administrator is offered, and one has whose rights nobody chose. */
export const ADMIN_DEFAULTS = Object.fromEntries(
  Object.keys(ADMIN_RIGHTS).map((key) => [key, key === 'add_admins' || key === 'manage_roles' ? 0 : 1]),
) as Record<AdminRight, 0 | 1>;
