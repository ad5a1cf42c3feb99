import type { Chat } from '../../www/app/core/types';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { ownChat } from './access';
import { chatFor } from './records';
import type { ChatRow, MemberRow } from './tables';

/** Changes a person's own place in a chat; their other devices learn of it. */
export function changePlace(service: Service, member: MemberRow, changes: Partial<MemberRow>): Chat {
  const { db, realtime } = service;
  db.change('members', member, changes);
  const record = chatFor(service, db.get('chats', member.chat_id) as ChatRow, member.user_id);
  realtime.send([member.user_id], 'chat', record);
  return record;
}

/** Where people have a chat in their list, and whether they hear of it. */
export function places(service: Service): void {
  const { db, routes } = service;

  routes.on('POST /api/chats/:id/settings', ({ me, id, body }) =>
    changePlace(service, ownChat(service, id, me).member, { muted: check.flag(body.muted, 'Уведомления') }),
  );

  routes.on('POST /api/chats/:id/archive', ({ me, id, body }) =>
    changePlace(service, ownChat(service, id, me).member, { archived: check.flag(body.archived, 'Архив') }),
  );

  routes.on('POST /api/chats/:id/pin-chat', ({ me, id, body }) => {
    const highest = db.number`SELECT max(pinned) FROM members WHERE user_id = ${me.id}`;
    return changePlace(service, ownChat(service, id, me).member, { pinned: check.flag(body.pinned, 'Закрепление') ? highest + 1 : 0 });
  });
}
