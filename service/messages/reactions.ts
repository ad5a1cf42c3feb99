import { mostOf } from '#common/limits';
import type { Reaction } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { mayMeet } from '../chats/access';
import { tellReaders } from '../chats/members';
import { need, topicOf } from '../chats/rights';
import { faceOf } from '../people/records';
import { seenMessage } from './access';

const MAX_REACTIONS = 20;

/** Adds somebody's reaction, or takes it away when it is there. One too many takes the place of their first. */
function toggle(list: Reaction[] = [], emoji: string, user: number, most: number): Reaction[] {
  const own = list.filter(({ users }) => users.includes(user));
  if (own.length >= most && own.every((one) => one.emoji !== emoji))
    return toggle(toggle(list, own[0].emoji, user, most), emoji, user, most);
  const known = list.find((one) => one.emoji === emoji);
  if (!known) return [...list, { emoji, users: [user] }];
  const users = known.users.includes(user) ? known.users.filter((one) => one !== user) : [...known.users, user];
  return users.length ? list.map((one) => (one === known ? { emoji, users } : one)) : list.filter((one) => one !== known);
}

export function reactions(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('POST /api/messages/:id/react', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    if (!member) refuse(403, 'Реакции ставят участники чата');
    mayMeet(service, chat, member);
    need(service, chat, member, 'add_reactions', undefined, topicOf(chat, message));
    const emoji = check.emoji(body.emoji, 'Реакция');
    if (message.type === 'system') refuse(400, 'Такую реакцию поставить нельзя');

    const reactions = toggle(message.reactions, emoji, me.id, mostOf('reactions', faceOf(service, me).premium));
    if (reactions.length > MAX_REACTIONS) refuse(400, 'У этого сообщения слишком много разных реакций');
    db.change('messages', message, { reactions });
    tellReaders(service, message, 'reactions', { chat_id: chat.id, id, reactions });
    const added = reactions.some((one) => one.emoji === emoji && one.users.includes(me.id));
    const writer = db.get('members', chat.id, message.sender_id);
    if (added && writer && writer.user_id !== me.id && !writer.muted && chat.type !== 'channel')
      realtime.send([writer.user_id], 'notify', { kind: 'reaction', user: faceOf(service, me, writer.user_id), emoji, chat_id: chat.id });
    return { reactions };
  });
}
