/*
 * Sets slow mode and voice rooms in groups and the web page of channels, and holds members to slow
 * mode. A message is checked on 'sending' against the time of the writer's last one, which
 * 'posted' noted in topic_places. Both handlers find the slow mode through the same function, so
 * they agree on whether a topic's own or the chat's applies.
 */
import { kindName } from '#common/chats/kindname';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { ChatRights, may, need, topicOf } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import type { UserRow } from '../people/tables';

/** The longest slow mode, in seconds. */
export const LONGEST_WAIT = 6 * 3600;

/** Requests for slow mode, voice rooms and the web page of a channel. */
export function rules(service: Service): void {
  const { db, events, routes } = service;

  // Whatever was changed, the current slow mode is announced along with it, as 0 if the group has
  // none.
  const decide = (id: number, me: UserRow, changes: Pick<ChatRow, 'slow_mode' | 'voice_room'>) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'group') refuse(400, 'Это бывает только в группах');
    need(service, chat, member, 'change_info', `Это решают администраторы ${kindName(chat).of}`);
    const changed = db.change('chats', chat, changes);
    tellChat(service, id, 'chat', { id, ...changes, slow_mode: changed.slow_mode ?? 0 });
    return chatFor(service, changed, me.id);
  };

  routes.on('POST /api/chats/:id/slowmode', ({ me, id, body }) => {
    // Longer waits are cut rather than refused: 100000 seconds become 21600. Zero switches the
    // mode off.
    const slow_mode = Math.min(check.id(body.seconds, 'Медленный режим'), LONGEST_WAIT);
    const record = decide(id, me, { slow_mode });
    // Logged after decide, so a refused request leaves no entry, and with the value after the cut.
    logOnServer(service, id, 'slowmode', me, { details: { seconds: slow_mode } });
    return record;
  });
  routes.on('POST /api/chats/:id/voice-room', ({ me, id, body }) =>
    decide(id, me, { voice_room: check.flag(body.enabled, 'Голосовая комната') }),
  );

  routes.on('POST /api/chats/:id/web-preview', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'channel') refuse(400, 'Страница в интернете бывает у каналов');
    need(service, chat, member, 'change_info', 'Это решают администраторы канала');
    const web_preview = check.flag(body.enabled, 'Посты в интернете');
    db.change('chats', chat, { web_preview });
    tellChat(service, id, 'chat', { id, web_preview });
  });

  events.on('chat record', ({ record, chat }) => {
    // A channel that never chose has its web page switched on.
    if (chat.type === 'channel') record.web_preview = chat.web_preview ?? true;
    if (chat.type === 'group') Object.assign(record, { slow_mode: chat.slow_mode ?? 0, voice_room: !!chat.voice_room });
  });

  /** The slow mode that applies in a topic: its own, or that of the chat. */
  const slownessOf = (chat: ChatRow, topicId: number): { seconds: number; topic?: number } => {
    // A topic whose own value is missing or 0 falls back to that of the chat.
    const own = chat.forum && new ChatRights(service, chat).topics.get(topicId)?.slowmode;
    return own ? { seconds: own, topic: topicId } : { seconds: chat.slow_mode ?? 0 };
  };

  events.on('sending', ({ chat, member, draft, body }) => {
    // Scheduling a message is free.
    if (chat.type !== 'group' || body.schedule_at) return;
    // The topic is set only if its own slow mode applies. Otherwise it is null, and coalesce
    // compares topic_id with itself, so the latest message in any topic of the chat counts.
    const { seconds, topic = null } = slownessOf(chat, draft.topic_id ?? 0);
    if (!seconds || may(service, chat, member, 'bypass_slow', topicOf(chat, draft))) return;
    const wrote = db.number`
      SELECT max(wrote_at) FROM topic_places
      WHERE chat_id = ${chat.id} AND user_id = ${member.user_id} AND topic_id = coalesce(${topic}, topic_id)`;
    const retry_at = wrote + seconds * 1000;
    // At 30 seconds and 400 ms after the last message, 29.6 is rounded up to 30. Somebody with no
    // noted message isn't held up.
    const wait = Math.ceil((retry_at - Date.now()) / 1000);
    if (wait > 0) refuse(429, `Медленный режим: следующее сообщение можно отправить через ${wait} с`, { retry_at });
  });
  events.on('posted', ({ chat, message: { sender_id, topic_id, created_at } }) => {
    // Times are noted only while a slow mode applies, so messages from before it was switched on
    // don't count. Topic 0 stands for messages outside any topic.
    if (chat.type === 'group' && slownessOf(chat, topic_id ?? 0).seconds && db.get('members', chat.id, sender_id))
      db.put('topic_places', { chat_id: chat.id, user_id: sender_id as number, topic_id: topic_id ?? 0, wrote_at: created_at });
  });
}
