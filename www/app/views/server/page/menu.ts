/*
 * Builds a server's action sheet from the rights in its record, then runs what the user picks. An
 * entry's value is a function, so nothing is carried out while the list is being built; a missing
 * right leaves a falsy item where the entry would be. Several entries share their actions with
 * `acts`, and pages that change the server are handed a callback that reloads it.
 */
import { plural } from '#common/format';
import { leaveAsked } from '#components/leave';
import { readAll } from '#core/chats/reading';
import { actionSheet } from '#kit/sheet';
import { bansPage, editEveryone, openChannelManager, rolesPage } from '#screens';
import { createCategory } from '../channels/categories';
import { editCatalog, openAudit, openAutomod, openServerEmoji, securitySettings } from '../doors';
import { acts } from './acts';
import type { ServerView } from './view';

/** The menu of a server. Before the server's record has loaded, it has only a few actions. */
export async function serverMenu(server: ServerView, addChannel: () => void): Promise<void> {
  // Entries are built from the record held at this moment. One that replaces it while the sheet is
  // open changes neither the entries nor the roles passed to automoderation.
  const { chat, data } = server;
  // Without a record these are all undefined, so the entries that need a right drop out and no
  // further check for loading is necessary.
  const { can_manage: manages, can_channels: builds, can_roles: ranks, events } = data ?? {};
  // Drops the promise, so the pages that call this have nothing to wait for.
  const reload = () => void server.reload();
  const run = await actionSheet<() => unknown>(
    [
      { label: 'Пригласить людей', icon: 'addUser', value: () => acts.invite(server) },
      manages && { label: 'Настройки сервера', icon: 'settings', value: () => acts.settings(server) },
      builds && { label: 'Создать канал', icon: 'plus', value: addChannel },
      builds && { label: 'Создать категорию', icon: 'folder', value: () => createCategory(server) },
      builds && {
        label: 'Каналы и категории',
        sub: 'Порядок, переименование, удаление',
        icon: 'tasks',
        value: () => openChannelManager(chat),
      },
      {
        label: 'События',
        sub: events?.count ? plural(events.count, 'событие', 'события', 'событий') : 'Турниры и встречи с напоминанием',
        icon: 'calendar',
        // A count of 0 is falsy, so the line under the label then describes events in general; a
        // count of 2 gives «2 события».
        value: () => acts.events(server),
      },
      data?.rules && { label: 'Правила сервера', icon: 'flag', value: () => acts.rules(server) },
      ranks && { label: 'Роли', sub: 'Права, иерархия, значки', icon: 'crown', value: () => rolesPage(chat, reload) },
      ranks && {
        label: 'Права всех участников',
        sub: 'Что может каждый на сервере',
        icon: 'users',
        value: () => editEveryone(chat, reload),
      },
      manages && {
        label: 'Безопасность и AFK',
        sub: 'Проверка новичков, AFK-канал',
        icon: 'shield',
        value: () => securitySettings(server),
      },
      manages && {
        label: 'Правила и приветствие',
        sub: 'Новичок сначала принимает правила',
        icon: 'edit',
        // The editor is imported at the moment of choice. If that import fails, the promise of
        // serverMenu rejects, since the chosen function is awaited below.
        value: async () => (await import('../order/ruleseditor')).editRules(chat, reload),
      },
      manages && {
        label: 'Автомодерация',
        sub: 'Запрещённые слова, ссылки, спам',
        icon: 'gavel',
        // This entry exists only when the record does, so the empty list is there for the type
        // checker, which can't connect the two.
        value: () => openAutomod(chat, data?.roles ?? []),
      },
      data?.can_audit && {
        label: 'Журнал действий',
        sub: 'Кто кого выгнал, удалил канал, поменял роли',
        icon: 'clock',
        value: () => openAudit(chat),
      },
      data?.can_ban && {
        label: 'Чёрный список',
        sub: 'Кто не может вернуться',
        icon: 'ban',
        value: () => bansPage({ id: chat.id, chat }),
      },
      { label: 'Эмодзи сервера', icon: 'smile', value: () => openServerEmoji(chat) },
      manages && {
        label: 'Каталог серверов',
        sub: data?.catalog.listed ? 'Сервер показан в каталоге' : 'Показать сервер в поиске по играм',
        icon: 'compass',
        value: () => editCatalog(chat, reload),
      },
      {
        label: chat.muted ? 'Включить уведомления' : 'Отключить уведомления',
        icon: chat.muted ? 'bell' : 'bellOff',
        // Unlike the chip on the page, the label names what a press will do.
        value: () => acts.mute(server),
      },
      {
        label: 'Отметить всё прочитанным',
        icon: 'checks',
        // Reading comes first, so that the record fetched afterwards already has the new unread
        // counts.
        async value() {
          await readAll(chat.id);
          await server.reload();
        },
      },
      { label: 'О сервере', icon: 'info', value: () => acts.about(server) },
      chat.role !== 'owner' && { label: 'Покинуть сервер', icon: 'logout', danger: true, value: () => leaveAsked(chat) },
    ],
    chat.title,
  );
  // A sheet closed without a choice gives nothing to run. Otherwise the menu's promise settles
  // together with the chosen action.
  await run?.();
}
