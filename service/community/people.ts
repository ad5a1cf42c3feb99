import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { isAdmin, join } from '../chats/members';
import { chatFor, tellCount } from '../chats/records';
import { note, verb } from '../messages/posting';
import { allows } from '../people/privacy';
import type { UserRow } from '../people/tables';

/** People come into a chat and leave it by the will of others. */
export function people(service: Service): void {
  const { db, events, realtime, routes } = service;

  events.on('joined', ({ chat, member }) => {
    if (db.get('bans', chat.id, member.user_id)) refuse(403, 'Администраторы закрыли вам вход в этот чат');
  });

  routes.on('POST /api/chats/:id/members', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'group') refuse(400, 'Добавить людей можно только в группу');
    const mayCome = (user: UserRow) =>
      !db.get('members', id, user.id) && allows(service, user, me.id, 'groups') && (isAdmin(member) || !db.get('bans', id, user.id));
    const users = check.ids(body.user_ids, 'Участники', 200).map((one) => db.get('users', one) ?? refuse(404, 'Пользователь не найден'));
    const added = users.filter(mayCome);
    if (!added.length) refuse(403, 'Этих людей нельзя добавить в группу. Отправьте им ссылку-приглашение');
    for (const user of added) {
      // An administrator who adds somebody has forgiven them.
      db.delete('bans', id, user.id);
      events.tell('joined', { chat, member: join(service, id, user.id) });
      realtime.send([user.id], 'chat', chatFor(service, chat, user.id));
    }
    note(service, id, `${me.name} ${verb(me, 'добавил')} в группу: ${added.map(({ name }) => name).join(', ')}`);
    tellCount(service, chat);
  });

  const remove = (me: UserRow, id: number, userId: number) => {
    const { chat, member } = ownChat(service, id, me);
    const other = db.get('members', id, userId) ?? refuse(404, 'Этого человека здесь уже нет');
    if (chat.pair || !isAdmin(member)) refuse(403, 'Удалять участников могут администраторы');
    if (userId === me.id) refuse(400, 'Себя удалить нельзя: выйдите из чата');
    if (isAdmin(other) && member.role !== 'owner') refuse(403, 'Администратора может удалить только владелец');
    realtime.send([userId], 'chat_removed', { chat_id: id });
    db.delete('members', id, userId);
    events.tell('left', { chat, member: other });
    const { name } = db.get('users', userId) as UserRow;
    if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'удалил')} из группы: ${name}`);
    tellCount(service, chat);
  };

  routes.on('DELETE /api/chats/:id/members/:user_id', ({ me, id, user_id }) => remove(me, id, user_id));

  routes.on('POST /api/chats/:id/ban/:user_id', ({ me, id, user_id }) => {
    remove(me, id, user_id);
    db.put('bans', { chat_id: id, user_id });
  });
}
