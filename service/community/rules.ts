import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { isAdmin, tellChat } from '../chats/members';
import { chatFor } from '../chats/records';
import type { ChatRow } from '../chats/tables';
import type { UserRow } from '../people/tables';

const LONGEST_WAIT = 3600;

/** How members of a group may take part. */
export function rules(service: Service): void {
  const { db, events, routes } = service;

  const decide = (id: number, me: UserRow, changes: Pick<ChatRow, 'slow_mode' | 'voice_room'>) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'group' || !isAdmin(member)) refuse(403, 'Это решают администраторы группы');
    const changed = db.change('chats', chat, changes);
    tellChat(service, id, 'chat', { id, ...changes, slow_mode: changed.slow_mode ?? 0 });
    return chatFor(service, changed, me.id);
  };

  routes.on('POST /api/chats/:id/slowmode', ({ me, id, body }) =>
    decide(id, me, { slow_mode: Math.min(check.id(body.seconds, 'Медленный режим'), LONGEST_WAIT) }),
  );
  routes.on('POST /api/chats/:id/voice-room', ({ me, id, body }) =>
    decide(id, me, { voice_room: check.flag(body.enabled, 'Голосовая комната') }),
  );

  events.on('chat record', ({ record, chat }) => {
    if (chat.type === 'group') Object.assign(record, { slow_mode: chat.slow_mode ?? 0, voice_room: !!chat.voice_room });
  });

  events.on('sending', ({ chat, member, body }) => {
    if (!chat.slow_mode || isAdmin(member) || body.schedule_at) return;
    const wait = Math.ceil(((member.wrote_at ?? 0) - Date.now()) / 1000 + chat.slow_mode);
    if (wait > 0) refuse(429, `Медленный режим: следующее сообщение можно отправить через ${wait} с`);
  });
  events.on('posted', ({ chat, message }) => {
    if (chat.slow_mode)
      db.run`UPDATE members SET wrote_at = ${message.created_at} WHERE chat_id = ${chat.id} AND user_id = ${message.sender_id}`;
  });
}
