/*
 * Lets a chat member change their own reactions on a message. The emoji to remove and to add are
 * applied to copies of the stored list, so the message stays as it was until the single write near
 * the end. Readers are told after that write, and the message's writer may get a separate
 * notification.
 */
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

/** Adds or removes somebody's reaction. Beyond `most`, a new one replaces their first. */
function put(list: Reaction[], emoji: string, user: number, most: number, on: boolean): Reaction[] {
  const known = list.find((one) => one.emoji === emoji);
  // Already in the wanted state, so the same list comes back and a user never appears twice under
  // one emoji.
  if (!!known?.users.includes(user) === on) return list;
  if (!on) return list.flatMap((one) => (one === known ? without(one, user) : one));
  const own = list.filter(({ users }) => users.includes(user));
  // `own[0]` is first by place in the list, not by when this user reacted. With `most` 1 and a
  // user on 👍, adding ❤ takes them off 👍, and the second call then finds room. `most` must be at
  // least 1.
  if (own.length >= most) return put(put(list, own[0].emoji, user, most, false), emoji, user, most, true);
  return known ? list.map((one) => (one === known ? { emoji, users: [...one.users, user] } : one)) : [...list, { emoji, users: [user] }];
}

/**
 * An emoji without users becomes an empty array, which `flatMap` in `put` drops from the list.
 */
function without({ emoji, users }: Reaction, user: number): Reaction | [] {
  const others = users.filter((one) => one !== user);
  return others.length ? { emoji, users: others } : [];
}

export function reactions(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('POST /api/messages/:id/react', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    if (!member) refuse(403, 'Реакции ставят участники чата');
    mayMeet(service, chat, member);
    need(service, chat, member, 'add_reactions', undefined, topicOf(chat, message));
    if (message.type === 'system') refuse(400, 'Такую реакцию поставить нельзя');
    const before = message.reactions ?? [];
    const isOwn = (list: Reaction[], emoji: string) => list.some((one) => one.emoji === emoji && one.users.includes(me.id));
    const { on, off } = check.choices(
      body,
      'emoji',
      MAX_REACTIONS,
      (one) => check.emoji(one, 'Реакция'),
      (one) => isOwn(before, one),
    );
    const most = mostOf('reactions', faceOf(service, me).premium);
    let reactions = before;
    // Removals free places first. Otherwise an addition at the limit could push out a reaction
    // that was meant to stay.
    for (const emoji of off) reactions = put(reactions, emoji, me.id, most, false);
    for (const emoji of on) reactions = put(reactions, emoji, me.id, most, true);
    // Counted after both passes, so swapping the last user of one emoji to another still works at
    // the limit.
    if (reactions.length > MAX_REACTIONS) refuse(400, 'У этого сообщения слишком много разных реакций');
    db.change('messages', message, { reactions });
    tellReaders(service, message, 'reactions', { chat_id: chat.id, id, reactions });
    // The last emoji that is new for this user and wasn't pushed out again by the limit.
    const emoji = on.findLast((one) => isOwn(reactions, one) && !isOwn(before, one));
    const writer = db.get('members', chat.id, message.sender_id);
    if (emoji && writer && writer.user_id !== me.id && !writer.muted && chat.type !== 'channel')
      realtime.send([writer.user_id], 'notify', { kind: 'reaction', user: faceOf(service, me, writer.user_id), emoji, chat_id: chat.id });
    return { reactions };
  });
}
