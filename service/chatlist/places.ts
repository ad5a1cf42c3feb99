/*
 * Changes how a chat stands in one person's own list: muted, archived or pinned. Each route finds
 * the member row through `ownPlace`, checks the flag and leaves the writing to `changePlace`. That
 * function stores the change and sends the new record to the same person, so nobody else hears of
 * it.
 */
import { mostOf } from '#common/limits';
import type { Chat } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownPlace } from '../chats/access';
import type { ChatRow, MemberRow } from '../chats/tables';
import { faceOf } from '../people/records';
import { chatFor } from './records';

/** Changes a user's own settings of a chat, on all their devices. */
export function changePlace(service: Service, member: MemberRow, changes: Partial<MemberRow>): Chat {
  const { db, realtime } = service;
  db.change('members', member, changes);
  // `chatFor` reads the member row again, so it has to come after the change.
  const record = chatFor(service, db.get('chats', member.chat_id) as ChatRow, member.user_id);
  realtime.send([member.user_id], 'chat', record);
  return record;
}

/** Requests for muting, pinning, archiving and the like. */
export function places(service: Service): void {
  const { db, routes } = service;

  routes.on('POST /api/chats/:id/settings', ({ me, id, body }) =>
    changePlace(service, ownPlace(service, id, me).member, { muted: check.flag(body.muted, 'Уведомления') }),
  );

  routes.on('POST /api/chats/:id/archive', ({ me, id, body }) =>
    changePlace(service, ownPlace(service, id, me).member, { archived: check.flag(body.archived, 'Архив') }),
  );

  routes.on('POST /api/chats/:id/pin-chat', ({ me, id, body }) => {
    const { member } = ownPlace(service, id, me);
    if (!check.flag(body.pinned, 'Закрепление')) return changePlace(service, member, { pinned: 0 });
    // This chat is left out, so that pinning it again at the limit isn't refused: with a limit of
    // 5 and this chat among 5 pinned ones, `others` is 4.
    const others = db.number`SELECT count(*) FROM members WHERE user_id = ${me.id} AND pinned > 0 AND chat_id <> ${id}`;
    const most = mostOf('pinned', faceOf(service, me).premium);
    if (others >= most) refuse(403, `Можно закрепить до ${most} чатов`);
    // Pins are numbered upwards and gaps stay: after pins 1 and 3 comes 4.
    return changePlace(service, member, { pinned: db.number`SELECT max(pinned) FROM members WHERE user_id = ${me.id}` + 1 });
  });
}
