/*
 * Turns a chat that already exists into a furnished server: roles, nicknames, categories,
 * channels, rules, an event with its timers, and a listing. It writes straight to the tables, so
 * the chats, members and text topics it looks up by username or title must be there before it
 * runs. Order counts: role ids go into member rows and overwrites, and the event takes the id of a
 * voice channel added before it. A separate last part leaves a request to join waiting on an
 * invite of another chat.
 */
import type { Overwrites } from '#common/records/server';
import type { Seed } from '../base/seed';
import type { ChatRow } from '../chats/tables';
import { setEventTimers } from './events';

const RULES = [
  '1. Уважайте друг друга',
  '2. Не рассказывайте, чем всё кончится',
  '3. Кубик упал со стола — бросаем снова',
  '4. Кто опоздал, тот играет гоблином',
  '5. Слушайте ведущих',
].join('\n');

/**
 * In milliseconds, like now; DAY / 8 below is therefore three hours.
 */
const DAY = 86_400_000;

/** Two servers for the first data, and somebody who asks to join. */
export function seed(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  const chatCalled = (name: string) => db.one<ChatRow>`SELECT * FROM chats WHERE username = ${name}` as ChatRow;
  const tavern = chatCalled('north_tavern');
  const chat_id = tavern.id;

  const host = db.add('roles', {
    chat_id,
    name: 'Ведущий',
    icon: '🎲',
    color: '#ff8a1f',
    position: 1,
    hoist: true,
    mentionable: true,
    perms: { manage_events: 1, delete_messages: 1, timeout_members: 1, move_members: 1, mute_members: 1 },
  });
  const regular = db.add('roles', {
    chat_id,
    name: 'Завсегдатай',
    icon: '🍺',
    color: '#30d158',
    position: 2,
    hoist: false,
    mentionable: true,
    perms: { mention_all: 1 },
  });
  // Replaces the member's whole role list and writes the nick in the same statement, also when
  // none is passed. A user who isn't a member matches no row.
  const give = (name: string, role_ids: number[], nick?: string) =>
    db.run`UPDATE members SET role_ids = ${role_ids}, nick = ${nick} WHERE chat_id = ${chat_id} AND user_id = ${seed.user(name).id}`;
  give('ilya', [host.id, regular.id], 'Илья Рассказчик');
  give('kostya', [regular.id]);
  give('timur', [], 'Гоблин Тимур');
  db.run`UPDATE members SET newcomer = 1 WHERE chat_id = ${chat_id} AND user_id = ${seed.user('viktor').id}`;

  // Hides the category from everybody, then opens it again for the hosts' role.
  const hosts: Overwrites = {
    everyone: { allow: [], deny: ['view_channel'] },
    roles: { [host.id]: { allow: ['view_channel'], deny: [] } },
    users: {},
  };
  // Topics refer to a category by its name, so these names must match the category values written
  // below.
  db.change('chats', tavern, {
    categories: [{ name: 'Игры' }, { name: 'Голос' }, { name: 'Для ведущих', overwrites: hosts }],
    rules: { enabled: true, require: true, welcome: 'Садитесь к огню, сейчас всё расскажем', text: RULES, image: null },
    general: { position: 1, title: 'у-камина' },
    perms: { start_calls: 0 },
  });
  // Titles are the only key here: a topic with another title is left as it was.
  db.run`UPDATE topics SET kind = 'announce', position = 2 WHERE chat_id = ${chat_id} AND title = 'объявления'`;
  db.run`UPDATE topics SET category = 'Игры', position = 3, about = 'Кого не хватает за столом' WHERE chat_id = ${chat_id} AND title = 'поиск-игроков'`;
  // Index 0 gives position 4 and limit 0, index 1 gives position 5 and limit 6. The first one is
  // kept for the event.
  const [lobby] = (['Лобби', 'Стол у окна'] as const).map((title, at) =>
    db.add('topics', { chat_id, title, kind: 'voice', category: 'Голос', position: 4 + at, user_limit: at ? 6 : 0 }),
  );
  db.add('topics', { chat_id, title: 'Стол с камерами', kind: 'video', category: 'Голос', position: 6 });
  db.run`UPDATE topics SET category = 'Для ведущих', position = 7 WHERE chat_id = ${chat_id} AND title = 'сценарии'`;

  // setHours works in the local time zone and returns a timestamp: 20:00 two days from now, so the
  // event ends at 23:00.
  const evening = new Date(now + 2 * DAY).setHours(20, 0, 0, 0);
  const event = db.add('server_events', {
    chat_id,
    created_by: seed.user('ilya').id,
    title: 'Ночь страшных историй',
    starts_at: evening,
    ends_at: evening + DAY / 8,
    description: 'Свечи, шёпот и один кубик на всех',
    topic_id: lobby.id,
    place: '',
  });
  for (const name of ['ilya', 'dina', 'kostya']) db.add('server_goers', { event_id: event.id, user_id: seed.user(name).id });
  setEventTimers(service, event);

  db.add('server_listings', { chat_id, listed: true, games: [], tags: ['Настольные игры', 'Общение'] });
  db.add('server_listings', { chat_id: chatCalled('quiet_library').id, listed: true, games: [], tags: ['Творчество', 'Общение'] });

  const [dacha] = db.values<number>`SELECT id FROM chats WHERE title = 'Дачный вопрос'`;
  const { code } = db.add('invites', { code: 'dacha2026', chat_id: dacha, name: 'Для соседей', uses: 0, max_uses: 10, approval: true });
  // The request carries the invite's code and dates from three hours ago.
  db.add('join_requests', { chat_id: dacha, user_id: seed.user('dina').id, code, created_at: now - 3 * 3_600_000 });
}
