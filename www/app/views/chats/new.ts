/*
 * Offers the ways to start a conversation or a community and runs the chosen one. The value of
 * each entry is a key of `acts`, so the two must change together. Choosing a person and creating a
 * bot both end in `openPrivate`, with the id found by the picker or by the service.
 */
import type { User } from '#common/types';
import { pickUsers } from '#components/pickers';
import { api } from '#core/api';
import { checkUser, record } from '#core/records';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';
import { actionSheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { createServer, openCatalog } from '#screens';
import { createCommunity } from './community';
import { explore } from './explore';
import { openPrivate } from './private';

const acts = {
  chat: async () => {
    const users = await pickUsers({ title: 'Новый чат', multiple: false });
    // A picker closed without a choice gives no users, and nothing opens.
    if (users?.length) await openPrivate(users[0].id);
  },
  group: () => createCommunity('group'),
  channel: () => createCommunity('channel'),
  server: () => createServer(),
  catalog: () => openCatalog(),
  explore: () => explore(),
  bot: async () => {
    // This must be taken before the request: it tells afterwards whether the user has moved on
    // while the answer was coming. `openPrivate` makes its own check, but that one starts too late
    // to cover this request.
    const wanted = stillWanted();
    const { user } = await api.get('/api/resolve/botfather', { as: record<{ user: User }>({ user: checkUser }, ['user']) });
    if (wanted()) await openPrivate(user.id);
  },
};

/** The menu of the "new chat" button. */
export async function newMenu(): Promise<void> {
  haptic(10);
  const choice = await actionSheet<keyof typeof acts>(
    [
      { label: 'Новый чат', sub: 'Написать другу или найти человека', icon: 'chat', value: 'chat' },
      { label: 'Новая группа', sub: 'Общение до тысячи участников', icon: 'group', value: 'group' },
      { label: 'Новый канал', sub: 'Публикуйте посты для подписчиков', icon: 'megaphone', value: 'channel' },
      { label: 'Новый сервер', sub: 'голосовые и видеокомнаты', icon: 'gamepad', value: 'server' },
      { label: 'Каталог серверов', sub: 'Игровые сообщества по играм', icon: 'gamepad', value: 'catalog' },
      { label: 'Каналы и группы', sub: 'Найти интересные сообщества', icon: 'compass', value: 'explore' },
      { label: 'Создать бота', sub: 'Через Vantiro Father', icon: 'bot', value: 'bot' },
    ],
    'Создать',
  );
  if (!choice) return;
  try {
    // The `await` keeps a failure of the action inside this `try`.
    await acts[choice]();
  } catch (error) {
    showError(error);
  }
}
