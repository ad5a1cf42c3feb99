/*
 * Serves people's own profile and chat folders, their friends and blocks, and passes on who is
 * online and who is typing. The routes read and change the shared data, then tell the devices
 * concerned over realtime, so that open apps follow without asking. Presence and typing come in
 * through realtime itself and go out only to people who share a chat with the sender.
 */
import type { Folder, FolderRule, FriendLists, TypingKind } from '../www/app/core/types';
import { mayWrite } from './access';
import * as check from './check';
import { pair, type UserRow } from './data';
import { refuse } from './http';
import { meOf, userFor } from './records';
import type { Service } from './service';

/**
 * The rules of a folder are filtered from this list, so unknown ones drop out, repeated ones count
 * once and the order is the one here.
 */
const RULES: FolderRule[] = ['private', 'group', 'channel', 'bot', 'unread'];

function folder(value: unknown): Folder {
  const { id, name, emoji, chats, types } = (value ?? {}) as Partial<Folder>;
  return {
    id: check.text(id, 'Папка', 32, 1),
    name: check.text(name, 'Название папки', 24, 1),
    emoji: check.text(emoji, 'Значок папки', 32),
    chats: check.ids(chats, 'Чаты папки', 1000),
    types: RULES.filter((rule) => types?.includes(rule)),
  };
}

/** "YYYY-MM-DD" of a day that exists and is over. */
function birthDate(value: unknown): string | null {
  // An empty value clears the date.
  if (!value) return null;
  const text = String(value);
  const day = new Date(`${text}T00:00:00Z`);
  // A day such as 2023-02-30 may roll over into March, and then the ISO text no longer starts with
  // the input. NaN is tested first because toISOString throws on an invalid date.
  const real = /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(+day) && day.toISOString().startsWith(text);
  return real && text > '1900' && +day < Date.now() ? text : refuse(400, 'Проверьте дату рождения');
}

export function people(service: Service): void {
  const { data, realtime, routes } = service;

  routes.on('GET /api/me', ({ me }) => meOf(service, me));

  routes.on('PATCH /api/me', ({ me, body }) => {
    // Only fields that were sent are changed. Testing with "in" rather than by value lets a null
    // birth_date through, which removes the date.
    const user = data.users.change(me, {
      ...('name' in body && { name: check.text(body.name, 'Имя', 81, 1) }),
      ...('gender' in body && { gender: check.oneOf(body.gender, ['m', 'f'], 'Пол') }),
      ...('birth_date' in body && { birth_date: birthDate(body.birth_date) }),
    });
    realtime.send([me.id], 'me:refresh', {});
    return meOf(service, user);
  });

  routes.on('PUT /api/me/folders', ({ me, body }) => {
    if (!Array.isArray(body.folders) || body.folders.length > 30) refuse(400, 'Папок может быть не больше 30');
    // All folders are checked before anything is stored, so one bad folder leaves the old set as
    // it was. The new set replaces the old one whole.
    const folders = body.folders.map(folder);
    data.users.change(me, { folders });
    realtime.send([me.id], 'me:refresh', {});
    return { folders };
  });

  routes.on('GET /api/users/:id', ({ me, id }) => userFor(service, data.users.get(id) ?? refuse(404, 'Пользователь не найден'), me.id));

  routes.on('GET /api/friends', ({ me }): FriendLists => {
    const lists: FriendLists = { friends: [], incoming: [], outgoing: [] };
    for (const { from, to, accepted } of data.friends.values()) {
      if (from !== me.id && to !== me.id) continue;
      const other = data.users.get(from === me.id ? to : from) as UserRow;
      // An accepted request is a friendship whoever sent it. An open one is outgoing for its
      // sender and incoming for the other side.
      lists[accepted ? 'friends' : from === me.id ? 'outgoing' : 'incoming'].push(userFor(service, other, me.id));
    }
    return lists;
  });

  /** Both sides learn at once that they can't write to each other any more, or can again. */
  const block = (me: UserRow, id: number, blocked: boolean) => {
    const other = data.users.get(id);
    if (!other || other.id === me.id) refuse(404, 'Пользователь не найден');
    if (blocked) data.blocks.put({ id: pair(me.id, id) });
    else data.blocks.delete(pair(me.id, id));
    const chat = data.privateChat(me.id, id);
    // The block is already stored by now; without a private chat there is just no open window to
    // update.
    if (!chat) return;
    // Each side gets its own view: the one who blocks sees i_blocked, the other that writing is
    // restricted, with the profile as they may now see it.
    realtime.send([me.id], 'chat', { id: chat.id, i_blocked: blocked });
    realtime.send([id], 'chat', { id: chat.id, write_restricted: blocked, peer: userFor(service, me, id) });
  };
  routes.on('POST /api/blocks/:id', ({ me, id }) => block(me, id, true));
  routes.on('DELETE /api/blocks/:id', ({ me, id }) => block(me, id, false));

  /** Everybody who shares a chat with somebody, but for channels, where people don't see each other. */
  const acquaintances = (userId: number): Set<number> => {
    const chats = [...data.chatsOf(userId)].filter((id) => data.chats.get(id)?.type !== 'channel');
    const found = new Set(chats.flatMap((id) => [...data.membersOf(id).keys()]));
    // A Set allows its current entry to be deleted during the loop without skipping others.
    for (const id of found) if (id === userId || data.blocked(userId, id)) found.delete(id);
    return found;
  };

  realtime.onPresence = (userId, online, at) => {
    const user = data.users.get(userId);
    if (!user) return;
    // Coming online is stored as well as leaving, so last_seen is the time of the last change.
    data.users.change(user, { last_seen: at });
    realtime.send(acquaintances(userId), 'presence', { user_id: userId, online, last_seen: at });
  };

  realtime.hear<{ chat_id: number; kind: TypingKind }>('typing', (userId, { chat_id = 0, kind }) => {
    const member = data.member(chat_id, userId);
    const chat = data.chats.get(chat_id);
    if (!chat || !member) return;
    // The result isn't used, so only an exception from here keeps the event from being sent.
    mayWrite(service, chat, member);
    const others = [...data.membersOf(chat_id).keys()].filter((id) => id !== userId);
    realtime.send(others, 'typing', { chat_id, user_id: userId, kind });
  });
}
