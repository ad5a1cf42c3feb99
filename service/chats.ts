/*
 * Handles requests for listing, opening, creating, joining, reading, pinning and deleting chats.
 * What belongs to one person, such as role, read mark, mentions and pin, stands in a member row,
 * while the chat row holds what is common to all. The routes check access first, then change the
 * rows, and then send news to the devices concerned. Records are built after the change, because
 * they are made from the stored rows. `join`, `privateChat` and `tellPinned` serve other code,
 * too.
 */
import type { Chat } from '../www/app/core/types';
import { mayPin, ownChat, seenChat, seenMessage } from './access';
import * as check from './check';
import { type ChatRow, type MemberRow, type MessageRow, pair } from './data';
import { refuse } from './http';
import { uploaded } from './media';
import { freeName } from './names';
import { note, verb } from './posting';
import { chatFor, isVisible, mentionsOf, messageOf } from './records';
import type { Service } from './service';

/**
 * Puts in a member whose read mark stands at the newest message, so nothing older counts as
 * unread: in a chat whose last message is 40, `read` starts at 40. `fields` come last and may
 * replace any of these values. Nobody is told of it here; that is left to the caller.
 */
export function join({ data }: Service, chatId: number, userId: number, fields: Partial<MemberRow> = {}): MemberRow {
  const read = data.messagesOf(chatId).at(-1)?.id ?? 0;
  return data.members.put({ id: pair(chatId, userId), chat_id: chatId, user_id: userId, role: 'member', read, ...fields });
}

/** The private chat of two people, made on first use. With oneself it is the saved messages. */
export function privateChat(service: Service, from: number, to: number): ChatRow {
  const { data } = service;
  const known = data.privateChat(from, to);
  if (known) return known;
  const saved = from === to;
  const chat = data.chats.put({ id: data.store.next('chats'), type: 'private', title: saved ? 'Избранное' : '', saved });
  // Each side has the chat in its list once something is written there, or once it opened it.
  join(service, chat.id, from, { away: !saved });
  // With oneself both sides are the same member, and a second `join` would write `away` over the
  // first.
  if (!saved) join(service, chat.id, to, { away: true });
  return chat;
}

export function chats(service: Service): void {
  const { data, realtime, routes } = service;
  const memberIds = (chatId: number) => [...data.membersOf(chatId).keys()];

  /** Changes the person's own place in a chat; their other devices learn of it. */
  const settle = (member: MemberRow, changes: Partial<MemberRow>): Chat => {
    // The change has to come before `chatFor`, or the devices would get the old settings.
    data.members.change(member, changes);
    const record = chatFor(service, data.chats.get(member.chat_id) as ChatRow, member.user_id);
    realtime.send([member.user_id], 'chat', record);
    return record;
  };

  /** Tells how many there are. In channels only those who open it ask. */
  const tellCount = (chat: ChatRow) => {
    if (chat.type === 'group') realtime.send(memberIds(chat.id), 'chat', { id: chat.id, members_count: memberIds(chat.id).length });
  };

  // Chats that are `away` are left out: the member row exists, but the person hasn't opened the
  // chat or has deleted it.
  routes.on('GET /api/chats', ({ me }) =>
    [...data.chatsOf(me.id)]
      .filter((id) => !data.member(id, me.id)?.away)
      .map((id) => chatFor(service, data.chats.get(id) as ChatRow, me.id)),
  );

  routes.on('GET /api/chats/:id', ({ me, id }) => chatFor(service, seenChat(service, id, me).chat, me.id, true));

  routes.on('POST /api/chats/private', ({ me, body }) => {
    const user = data.users.get(check.id(body.user_id, 'Пользователь')) ?? refuse(404, 'Пользователь не найден');
    const chat = privateChat(service, me.id, user.id);
    // `privateChat` has made sure of a member row for both, so there is one to change. Only the
    // asking person's side appears in a list; the other one stays as it was.
    return settle(data.member(chat.id, me.id) as MemberRow, { away: false });
  });

  routes.on('POST /api/chats', ({ me, body }) => {
    const type = check.oneOf(body.type, ['group', 'channel'], 'Тип чата');
    const open = check.flag(body.is_public, 'Публичность');
    // The row is filled and the members are checked before anything is stored, so a refusal leaves
    // no half-made chat. The id 0 holds only until the checks are done.
    const chat: ChatRow = {
      id: 0,
      type,
      title: check.text(body.title, 'Название', 80, 1),
      description: check.text(body.description, 'Описание', 500),
      username: open ? freeName(service, body.username, 'Публичная ссылка') : null,
      avatar: body.avatar ? uploaded(service, body.avatar).url : null,
      is_public: open,
    };
    // The creator is taken out of the list, since they join as owner below and a second `join`
    // would make them a plain member.
    const members = check.ids(body.members ?? [], 'Участники', 1000).filter((id) => id !== me.id);
    if (type === 'channel' && members.length) refuse(400, 'На канал подписываются сами');
    // One unknown id refuses the whole request.
    if (members.some((id) => !data.users.get(id))) refuse(404, 'Пользователь не найден');

    chat.id = data.store.next('chats');
    // Spreads the colours by id, from 0 to 7: chat 21 gets 5.
    chat.color = chat.id % 8;
    data.chats.put(chat);
    join(service, chat.id, me.id, { role: 'owner' });
    // Whoever blocked the creator stays out without a word: nobody learns of a block.
    for (const id of members) if (!data.blocked(id, me.id)) join(service, chat.id, id);
    // Each member gets a record of their own, and it is sent before the note, so that the chat is
    // known when its first message comes.
    for (const id of memberIds(chat.id)) realtime.send([id], 'chat', chatFor(service, chat, id));
    note(service, chat.id, type === 'group' ? `${me.name} ${verb(me, 'создал')} группу «${chat.title}»` : 'Канал создан');
    return chatFor(service, chat, me.id, true);
  });

  routes.on('POST /api/chats/:id/join', ({ me, id }) => {
    const { chat, member } = seenChat(service, id, me);
    // Joining again changes nothing and still answers with the record.
    if (!member) {
      join(service, id, me.id);
      if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'вступил')} в группу`);
      tellCount(chat);
    }
    const record = chatFor(service, chat, me.id, true);
    realtime.send([me.id], 'chat', record);
    return record;
  });

  routes.on('POST /api/chats/:id/settings', ({ me, id, body }) =>
    settle(ownChat(service, id, me).member, { muted: check.flag(body.muted, 'Уведомления') }),
  );

  routes.on('POST /api/chats/:id/archive', ({ me, id, body }) =>
    settle(ownChat(service, id, me).member, { archived: check.flag(body.archived, 'Архив') }),
  );

  routes.on('POST /api/chats/:id/pin-chat', ({ me, id, body }) => {
    // The 0 covers somebody without pinned chats, whose first pin becomes 1. With pins 1 and 3 the
    // next is 4, so pinning a chat again moves it above the rest.
    const highest = Math.max(0, ...[...data.chatsOf(me.id)].map((one) => data.member(one, me.id)?.pinned ?? 0));
    return settle(ownChat(service, id, me).member, { pinned: check.flag(body.pinned, 'Закрепление') ? highest + 1 : 0 });
  });

  routes.on('POST /api/chats/:id/read', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const list = data.messagesOf(id);
    // The mark can't run ahead of the chat: if 500 is asked for and the newest message is 120, it
    // becomes 120.
    const read = Math.min(check.id(body.message_id, 'Сообщение'), list.at(-1)?.id ?? 0);
    // The mark never moves back, so a late request from another device does no harm.
    if (read <= member.read) return;
    // Mentions are ids of messages, and those up to the new mark count as seen.
    const mentions = member.mentions?.filter((one) => one > read);
    data.members.change(member, { read, mentions });
    const mark = { chat_id: id, user_id: me.id, message_id: read };
    realtime.send([me.id], 'read', mark);
    // Sent only if the number of mentions has changed.
    if (mentions?.length !== member.mentions?.length) realtime.send([me.id], 'chat', { id, mentions: mentions?.length ?? 0 });
    // In a channel only the reader's own devices learn of the mark.
    if (chat.type === 'channel') return;
    // The mark matters to those whose messages were read just now.
    const writers = new Set<number>();
    // Goes back from the newest message to the old mark. With the old mark at 10, the new one at
    // 14 and the newest message 20, it looks at 20 down to 11 and takes the writers of 14 to 11.
    // This needs the list in order of id, and `member` must still hold the old mark.
    for (let at = list.length - 1; at >= 0 && list[at].id > member.read; at--)
      if (list[at].id <= read) writers.add(list[at].sender_id ?? 0);
    // The reader's own devices have had the mark already.
    writers.delete(me.id);
    realtime.send(writers, 'read', mark);
  });

  routes.on('POST /api/mentions/seen', ({ me, body }) => {
    const { chat, member } = ownChat(service, check.id(body.chat_id, 'Чат'), me);
    if (member.mentions?.length) {
      data.members.change(member, { mentions: [] });
      realtime.send([me.id], 'chat', { id: chat.id, mentions: 0 });
    }
    // Counted over all the person's chats, after this one was set to none, so the answer is the
    // new total.
    let unseen = 0;
    for (const id of data.chatsOf(me.id)) unseen += mentionsOf(service, data.member(id, me.id) as MemberRow);
    return { unseen };
  });

  routes.on('POST /api/chats/:id/pin', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    mayPin(service, chat, member);
    // An explicit null takes the pin off. Any other value has to be the id of a message that the
    // person may see.
    const message = body.message_id === null ? null : seenMessage(service, check.id(body.message_id, 'Сообщение'), me).message;
    // The message may be visible to the person and yet belong to another chat.
    if (message && message.chat_id !== id) refuse(404, 'Сообщение не найдено');
    data.chats.change(chat, { pinned_id: message?.id ?? null });
    tellPinned(service, id, message);
    if (message && chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'закрепил')} сообщение`);
  });

  routes.on('DELETE /api/chats/:id', ({ me, id }) => {
    const { chat, member } = ownChat(service, id, me);
    // A draft is kept under the id of the member row, so it goes in all three cases below.
    data.drafts.delete(member.id);
    if (chat.type === 'private') {
      // A private chat is deleted for one side only. The messages and the other person's row stay;
      // `cleared` and `read` both move to the newest message, and `away` takes the chat off the
      // list.
      const cleared = data.messagesOf(id).at(-1)?.id ?? 0;
      data.members.change(member, { cleared, away: !chat.saved, read: cleared, mentions: [], pinned: 0, archived: false });
      realtime.send([me.id], 'chat_removed', { chat_id: id });
      // The place for one's own notes stays, empty.
      if (chat.saved) realtime.send([me.id], 'chat', chatFor(service, chat, me.id));
    } else if (member.role === 'owner') {
      // Has to come first: the list of those to tell is read from the member rows, which are
      // deleted below.
      realtime.send(memberIds(id), 'chat_removed', { chat_id: id });
      // Walks over a copy, since the list itself may shrink while its messages are deleted.
      for (const message of [...data.messagesOf(id)].reverse()) data.messages.delete(message.id);
      for (const one of [...data.membersOf(id).values()]) {
        data.members.delete(one.id);
        data.drafts.delete(one.id);
      }
      data.chats.delete(id);
    } else {
      realtime.send([me.id], 'chat_removed', { chat_id: id });
      // The row goes before the note and the count, so a group of 5 is told that it has 4.
      data.members.delete(member.id);
      if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'покинул')} группу`);
      tellCount(chat);
    }
  });
}

/** Tells every member which message is pinned now, as far as they can see it. */
export function tellPinned(service: Service, chatId: number, message: MessageRow | null): void {
  // Built once and shared, as the record is the same for all who may see the message.
  const record = message && messageOf(service, message);
  for (const member of service.data.membersOf(chatId).values()) {
    // Somebody who can't see the message gets null, which also clears the pin shown before.
    const pinned_message = message && isVisible(message, member) ? record : null;
    service.realtime.send([member.user_id], 'chat', { id: chatId, pinned_message });
  }
}
