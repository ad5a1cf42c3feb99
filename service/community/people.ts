/*
 * Brings people into groups and takes them out of chats, and keeps the list of the banned.
 * Removing and banning share one function, and a ban adds a row that a handler on 'joined' looks
 * up when somebody comes in. Adding a banned person is open to those who may ban, and ends the
 * ban. Looking for people who left, reading the bans and lifting them pass through one common
 * check.
 */
import { kindName } from '#common/chats/kindname';
import { LENGTHS } from '#common/limits';
import type { ChatMember } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { anyWith } from '../base/words';
import { takeMemberOut } from '../chatlist/readers';
import { chatFor, tellCount } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { join } from '../chats/members';
import { may, need, needAbove } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import { note, verb } from '../messages/posting';
import { allows } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import type { BanRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A member was removed or banned by others. */
    'put out': { chat_id: number; user_id: number };
  }
}

/** Bots read what is written, so adding one always needs this right, whichever way it comes. */
export const needBots = (service: Service, chat: ChatRow, member: MemberRow): void =>
  need(service, chat, member, 'invite_users', 'Добавлять ботов могут администраторы с правом приглашать');

/** Requests to add, remove and ban members. */
export function people(service: Service): void {
  const { db, events, realtime, routes } = service;

  // Refuses whoever has a ban at the moment of joining. That is why the adding route deletes the
  // ban before it tells 'joined'.
  events.on('joined', ({ chat, member }) => {
    if (db.get('bans', chat.id, member.user_id)) refuse(403, 'Администраторы закрыли вам вход в этот чат');
  });

  routes.on('POST /api/chats/:id/members', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'group') refuse(400, 'Добавить людей можно только в группу');
    need(service, chat, member, 'add_members', 'Добавлять людей здесь могут администраторы');
    const forgives = may(service, chat, member, 'ban_members');
    // People can come if they aren't members yet, their privacy settings let this person add them
    // to groups, and they aren't banned, unless the one adding may ban.
    const mayCome = (user: UserRow) =>
      !db.get('members', id, user.id) && allows(service, user, me.id, 'groups') && (forgives || !db.get('bans', id, user.id));
    // An unknown id refuses the whole request, whereas known people who can't come are left out
    // silently. Of three people, one a member already and one closed by privacy, the third is
    // still added.
    const users = check.ids(body.user_ids, 'Участники', 200).map((one) => db.get('users', one) ?? refuse(404, 'Пользователь не найден'));
    const added = users.filter(mayCome);
    // Asked before the first person joins, so a bot in the list can't stop the work halfway.
    if (added.some(({ is_bot }) => is_bot)) needBots(service, chat, member);
    if (!added.length) refuse(403, `Этих людей нельзя добавить ${kindName(chat).into}. Отправьте им ссылку-приглашение`);
    for (const user of added) {
      // Adding a banned person ends the ban.
      db.delete('bans', id, user.id);
      // The argument is worked out first, so join has run by the time the handlers get its member.
      events.tell('joined', { chat, member: join(service, id, user.id, { by: me }) });
      realtime.send([user.id], 'chat', chatFor(service, chat, user.id));
    }
    // One note and one count for the whole list, not one for each person.
    note(service, id, `${me.name} ${verb(me, 'добавил')} ${kindName(chat).into}: ${added.map(({ name }) => name).join(', ')}`);
    tellCount(service, chat);
  });

  // Shared by removing and banning, which differ in the right they need. The bans themselves are
  // written by the caller after this returns, so a refusal here leaves no ban behind.
  const remove = (me: UserRow, id: number, userId: number, right: 'kick_members' | 'ban_members', reason?: string) => {
    const { chat, member } = ownChat(service, id, me);
    const other = db.get('members', id, userId);
    // People who have left already can still be banned.
    if (!other && !(right === 'ban_members' && db.get('users', userId))) refuse(404, 'Этого человека здесь уже нет');
    if (chat.pair) refuse(400, 'Из личного чата никого не удалить');
    need(service, chat, member, right, 'Удалять участников могут администраторы');
    if (userId === me.id) refuse(400, 'Себя удалить нельзя: выйдите из чата');
    // Rank is compared only with somebody who is still a member, as people who left have no role
    // to compare.
    if (other) needAbove(service, chat, member, other);
    logOnServer(service, id, right === 'ban_members' ? 'ban' : 'kick', me, { target_id: userId, details: { reason } });
    // Told also for people who had left already. For members it comes before they are taken out,
    // so handlers still find the membership.
    events.tell('put out', { chat_id: id, user_id: userId });
    if (!other) return;
    realtime.send([userId], 'chat_removed', { chat_id: id });
    takeMemberOut(service, chat, other);
    const { name } = db.get('users', userId) as UserRow;
    if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'удалил')} ${kindName(chat).from}: ${name}`);
    tellCount(service, chat);
  };

  routes.on('DELETE /api/chats/:id/members/:user_id', ({ me, id, user_id }) => remove(me, id, user_id, 'kick_members'));

  routes.on('POST /api/chats/:id/ban/:user_id', ({ me, id, user_id, body }) => {
    // An empty reason is stored as none.
    const reason = check.text(body.reason, 'Причина', LENGTHS.reason) || undefined;
    // Their own bots go with them, or would go on reading and writing for them. Bots that others have made administrators stay.
    const bots = db.values<number>`
      SELECT user_id FROM members JOIN users ON users.id = user_id
      WHERE chat_id = ${id} AND owner_id = ${user_id} AND (role = 'member' OR by_owner)`;
    // The person comes first: if they can't be banned, the refusal ends the request before their
    // bots are touched. With two bots, one of them made an administrator by others, the person and
    // the other bot are banned.
    for (const one of [user_id, ...bots]) {
      remove(me, id, one, 'ban_members', reason);
      db.put('bans', { chat_id: id, user_id: one, by_id: me.id, reason });
    }
  });

  const judge = (id: number, me: UserRow) => {
    const { chat, member } = ownChat(service, id, me);
    need(service, chat, member, 'ban_members', 'Чёрный список ведут администраторы');
  };

  /** People who have written here and left, found by name, so that they can be banned. */
  routes.on('GET /api/chats/:id/left', ({ me, id, query }): ChatMember[] => {
    judge(id, me);
    // Without usable words the answer is empty rather than everybody who has left.
    const words = anyWith(query.get('q') ?? '');
    // Current members and people already banned are left out, since neither need finding here. At
    // most 50 are returned.
    const found = words
      ? db.all<UserRow>`
          SELECT * FROM users
          WHERE id IN (SELECT rowid FROM users_words WHERE users_words MATCH ${words})
            AND EXISTS (SELECT 1 FROM messages WHERE sender_id = users.id AND chat_id = ${id})
            AND id NOT IN (SELECT user_id FROM members WHERE chat_id = ${id} UNION SELECT user_id FROM bans WHERE chat_id = ${id})
          LIMIT 50`
      : [];
    return found.map((user) => faceOf(service, user, me.id));
  });

  routes.on('GET /api/chats/:id/bans', ({ me, id }) => {
    judge(id, me);
    // The account of whoever gave the ban can be missing. The name is then null, and the ban is
    // still listed.
    const nameOf = (user?: UserRow) => user && faceOf(service, user, me.id).name;
    return db.all<BanRow>`SELECT * FROM bans WHERE chat_id = ${id}`.map(({ user_id, by_id, reason = null }) => ({
      user_id,
      user: faceOf(service, db.get('users', user_id) as UserRow, me.id),
      by: nameOf(db.get('users', by_id)) ?? null,
      reason,
    }));
  });

  routes.on('DELETE /api/chats/:id/ban/:user_id', ({ me, id, user_id }) => {
    judge(id, me);
    // Logged only if there was a ban to lift, so a repeated request leaves no second entry.
    // Lifting it reopens the way in, but doesn't make the person a member again.
    if (db.delete('bans', id, user_id)) logOnServer(service, id, 'unban', me, { target_id: user_id });
  });
}
