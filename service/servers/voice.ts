/*
 * Lets members set the status of a voice channel and moderate the people in it. A request first
 * passes through entered, which finds the server, the member and a voice channel that this member
 * can see; then rights are checked, and the outcome is handed on as a 'voice order' event. In
 * those events chat_id is the channel's id negated, and listeners have to read it that way. People
 * who leave the server are sent out of its voice channels by the same event.
 */
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { ChatRights, may, need, needAbove } from '../chats/rights';
import type { ChatRow, MemberRow, TopicRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { tellTopics } from '../topics/records';
import { whyNoPlace } from './moving';
import { serverOf } from './records';

/**
 * Keys are what a request may ask for, values the right it takes. Kick has no right of its own and
 * shares that of mute.
 */
const ACTIONS = { mute: 'mute_members', deafen: 'deafen_members', move: 'move_members', kick: 'mute_members' } as const;

/** Voice channels, except for the calls themselves. */
export function voice(service: Service): void {
  const { db, events, routes } = service;

  // Members who leave a server also leave its voice channels.
  events.on('left', ({ chat, member: { user_id } }) => {
    // The order goes to each voice channel of the server, without looking whether the person is in
    // it.
    if (!chat.server) return;
    for (const id of db.values<number>`SELECT id FROM topics WHERE chat_id = ${chat.id} AND kind IN ('voice', 'video')`)
      events.tell('voice order', { chat_id: -id, user_id, order: 'kick' });
  });

  // A text channel, a channel of another server and one hidden from the member get the same 404,
  // so the answer doesn't reveal that a hidden channel exists.
  const voiceChannel = (chat: ChatRow, member: MemberRow, id: number): TopicRow => {
    const topic = db.get('topics', id);
    const isVoice = topic?.chat_id === chat.id && (topic.kind === 'voice' || topic.kind === 'video');
    return isVoice && new ChatRights(service, chat).sees(member, id) ? topic : refuse(404, 'Голосовой канал не найден');
  };
  const entered = (id: number, channelId: number, me: UserRow) => {
    const found = serverOf(service, id, me);
    return { ...found, channel: voiceChannel(found.chat, found.member, channelId) };
  };

  routes.on('POST /api/servers/:id/voice/:channel_id/status', ({ me, id, channel_id, body }) => {
    const { chat, member, channel } = entered(id, channel_id, me);
    // Whoever manages channels needs nothing more; others need the right to set the status in this
    // very channel.
    if (!may(service, chat, member, 'manage_channels')) need(service, chat, member, 'set_voice_status', undefined, channel_id);
    const voice_status = check.text(body.status, 'Статус', LENGTHS.voiceStatus);
    // An empty status isn't announced as something said, but it is still stored and so clears the
    // old one.
    if (voice_status) events.tell('saying', { chat, member, topic_id: channel_id, text: voice_status, isNew: false });
    db.change('topics', channel, { voice_status });
    tellTopics(service, id);
  });

  routes.on('POST /api/servers/:id/voice/:channel_id/mod', ({ me, id, channel_id, body }) => {
    const { chat, member, channel } = entered(id, channel_id, me);
    const action = check.oneOf(body.action, Object.keys(ACTIONS) as (keyof typeof ACTIONS)[], 'Действие');
    // The right is checked in the channel the person is in now, not in the one they are moved to.
    need(service, chat, member, ACTIONS[action], undefined, channel_id);
    const user_id = check.id(body.user_id, 'Участник');
    const other = db.get('members', id, user_id) ?? refuse(404, 'Этого человека здесь уже нет');
    // Rank doesn't matter when acting on oneself, though the right above is still needed.
    if (user_id !== me.id) needAbove(service, chat, member, other);
    // The mover must be able to see the target, while whyNoPlace is asked about the person being
    // moved.
    const to = action === 'move' ? voiceChannel(chat, member, check.id(body.to, 'Канал')) : undefined;
    const obstacle = to && whyNoPlace(service, chat, other, to);
    if (obstacle) refuse(409, obstacle);
    // A move is sent as { to: 12 } for channel 12, the other actions as their plain name.
    const order = to ? { to: to.id } : (action as Exclude<typeof action, 'move'>);
    events.tell('voice order', { chat_id: -channel_id, user_id, order });
    // Moves leave no entry in the log, and deafening is entered as voice_mute.
    if (action !== 'move')
      logOnServer(service, id, action === 'kick' ? 'voice_kick' : 'voice_mute', me, {
        target_id: user_id,
        target: channel.title,
        topic_id: channel_id,
      });
  });
}
