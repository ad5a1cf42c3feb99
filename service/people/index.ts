import type { Folder, FolderRule, FriendLists, TypingKind } from '../../www/app/core/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { mayWrite, ownChat } from '../chats/access';
import { listeners } from '../chats/members';
import { meOf, userFor } from './records';
import { seedPeople } from './seed';
import { type FriendRow, steps, type UserRow } from './tables';

const RULES: FolderRule[] = ['private', 'group', 'channel', 'bot', 'unread'];
const DOINGS: TypingKind[] = ['text', 'voice', 'video', 'upload'];

function folder(value: unknown): Folder {
  const { id, name, emoji, chats, types } = check.fields(value, 'Папка');
  const rules = check.list(types ?? [], 'Правила папки', 10);
  return {
    id: check.text(id, 'Папка', 32, 1),
    name: check.text(name, 'Название папки', 24, 1),
    emoji: check.text(emoji, 'Значок папки', 32),
    chats: check.ids(chats, 'Чаты папки', 1000),
    types: RULES.filter((rule) => rules.includes(rule)),
  };
}

/** "YYYY-MM-DD" of a day that exists and is over. */
function birthDate(value: unknown): string | null {
  const text = check.text(value, 'Дата рождения', 10);
  if (!text) return null;
  const day = new Date(`${text}T00:00:00Z`);
  const real = /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(+day) && day.toISOString().startsWith(text);
  return real && text > '1900' && +day < Date.now() ? text : refuse(400, 'Проверьте дату рождения');
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  routes.on('GET /api/me', ({ me }) => meOf(service, me));

  routes.on('PATCH /api/me', ({ me, body }) => {
    const changes: Partial<UserRow> = {
      ...('name' in body && { name: check.text(body.name, 'Имя', 81, 1) }),
      ...('gender' in body && { gender: check.oneOf(body.gender, ['m', 'f'], 'Пол') }),
      ...('birth_date' in body && { birth_date: birthDate(body.birth_date) }),
    };
    events.tell('me change', { me, body, changes });
    const user = db.change('users', me, changes);
    realtime.send([me.id], 'me:refresh', {});
    return meOf(service, user);
  });

  routes.on('PUT /api/me/folders', ({ me, body }) => {
    const folders = check.list(body.folders, 'Папки', 30).map(folder);
    db.change('users', me, { folders });
    realtime.send([me.id], 'me:refresh', {});
    return { folders };
  });

  routes.on('GET /api/users/:id', ({ me, id }) => userFor(service, db.get('users', id) ?? refuse(404, 'Пользователь не найден'), me.id));

  routes.on('GET /api/friends', ({ me }): FriendLists => {
    const lists: FriendLists = { friends: [], incoming: [], outgoing: [] };
    const found = db.all<UserRow & FriendRow>`
      SELECT users.*, asked_by, accepted FROM friends
      JOIN users ON users.id = CASE asked_by WHEN ${me.id} THEN user_id ELSE asked_by END
      WHERE asked_by = ${me.id} OR user_id = ${me.id}
      ORDER BY users.id`;
    for (const { asked_by, accepted, ...user } of found)
      lists[accepted ? 'friends' : asked_by === me.id ? 'outgoing' : 'incoming'].push(userFor(service, user, me.id));
    return lists;
  });

  /** Whoever is connected and shares a chat with somebody, but for channels, where people don't see each other. */
  const acquaintances = (userId: number): number[] =>
    db.values`
      SELECT value FROM json_each(${realtime.connected()}) AS other
      WHERE value <> ${userId}
        AND NOT EXISTS (SELECT 1 FROM blocks WHERE blocked_by = ${userId} AND user_id = other.value)
        AND EXISTS (
          SELECT 1 FROM members AS own
          JOIN members AS theirs ON theirs.chat_id = own.chat_id AND theirs.user_id = other.value
          JOIN chats ON chats.id = own.chat_id AND chats.type <> 'channel'
          WHERE own.user_id = ${userId})`;

  events.on('presence', ({ user_id, online, at }) => {
    db.run`UPDATE users SET last_seen = ${at} WHERE id = ${user_id}`;
    realtime.send(acquaintances(user_id), 'presence', { user_id, online, last_seen: at });
  });

  realtime.hear('typing', ({ me, body }) => {
    const { chat, member } = ownChat(service, check.id(body.chat_id, 'Чат'), me);
    mayWrite(service, chat, member);
    const kind = check.oneOf(body.kind ?? 'text', DOINGS, 'Занятие');
    const others = listeners(service, chat.id).filter((id) => id !== me.id);
    realtime.send(others, 'typing', { chat_id: chat.id, user_id: me.id, name: me.name, kind });
  });
}

export default { steps, start, seed: seedPeople } satisfies Area;
