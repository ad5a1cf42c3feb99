/*
 * Registers the requests that read, send, edit, forward, react to and delete messages. A handler
 * first gets the chat or message through an access check, then checks the request, and only
 * afterwards changes data and tells the people concerned over the realtime connection. New
 * messages take their own way through `post` or `schedule`. Keep this order in new handlers, so
 * that a refusal leaves nothing half done.
 */
import type { Message, MessageType, Reaction } from '../www/app/core/types';
import { mayErase, mayMeet, mayWrite, ownChat, seenChat, seenMessage } from './access';
import { tellPinned } from './chats';
import * as check from './check';
import { type ChatRow, firstFrom, type MemberRow, type MessageRow, type UserRow } from './data';
import { type Body, refuse } from './http';
import { checkMedia } from './media';
import { post } from './posting';
import { faceOf, isVisible, messageOf, newsOf } from './records';
import { schedule } from './scheduled';
import type { Service } from './service';

const PAGE = 50;
const MAX_TEXT = 10_000;
const MAX_REACTIONS = 20;
const EDITABLE: MessageType[] = ['text', 'image', 'video', 'album', 'file', 'voice'];
const NOT_FORWARDED: MessageType[] = ['system', 'call', 'enc', 'giveaway'];

/** One page of what the person sees, in ascending order. */
function page({ data }: Service, chatId: number, member: MemberRow | undefined, query: URLSearchParams): MessageRow[] {
  const limit = check.number(query.get('limit'), PAGE, 100);
  // Without a topic in the query nothing is filtered. Topic 0 selects the messages that belong to
  // no topic.
  const topic = query.has('topic') ? check.number(query.get('topic'), 0) : null;
  const list = data.messagesOf(chatId);
  const shown = (message: MessageRow) => isVisible(message, member) && (topic === null || (message.topic_id ?? 0) === topic);
  // Walks from index `at` in one direction until enough visible messages are found, so hidden ones
  // don't shorten the page. Running off either end of the list gives undefined and stops the loop.
  // Walking backwards collects the newest first, hence the reversal.
  const collect = (at: number, step: 1 | -1, count: number): MessageRow[] => {
    const found: MessageRow[] = [];
    for (; list[at] && found.length < count; at += step) if (shown(list[at])) found.push(list[at]);
    return step > 0 ? found : found.reverse();
  };
  const from = (key: string) => firstFrom(list, check.number(query.get(key), 0));

  // Starts one below the index for `before`, or at the last message when the query names no
  // position.
  if (!query.has('around')) return collect((query.has('before') ? from('before') : list.length) - 1, -1, limit);
  const middle = from('around');
  // The newer half comes first, and older messages fill the rest. With a limit of 50, at most 25
  // are newer; if only 3 exist, up to 47 older ones are taken. The reverse isn't done: few older
  // messages make a shorter page.
  const newer = collect(middle, 1, limit >> 1);
  return [...collect(middle - 1, -1, limit - newer.length), ...newer];
}

/** The words of a message. Only one that brings something else may do without. */
function wordsOf(text: unknown, type: MessageType): string {
  return check.text(text, 'Сообщение', MAX_TEXT) || (type === 'text' ? refuse(400, 'Сообщение не может быть пустым') : '');
}

/** Adds somebody's reaction, or takes it away when it is there. */
function toggle(list: Reaction[] = [], emoji: string, user: number): Reaction[] {
  // Builds new lists and leaves the old one as it was. If users 4 and 7 have given an emoji, a
  // call for 7 leaves [4], and another for 4 removes the entry, so no emoji stays without users.
  // An emoji that stays keeps its place; a new one goes to the end.
  const known = list.find((one) => one.emoji === emoji);
  if (!known) return [...list, { emoji, users: [user] }];
  const users = known.users.includes(user) ? known.users.filter((one) => one !== user) : [...known.users, user];
  return users.length ? list.map((one) => (one === known ? { emoji, users } : one)) : list.filter((one) => one !== known);
}

export function messages(service: Service): void {
  const { data, realtime, routes } = service;
  // `keys()` gives an iterator that can be used up only once, so each sending calls this anew.
  const everybody = (chat: ChatRow) => data.membersOf(chat.id).keys();

  routes.on('GET /api/chats/:id/messages', ({ me, id, query }) =>
    page(service, id, seenChat(service, id, me).member, query).map((message) => messageOf(service, message)),
  );

  const replyTo = (chat: ChatRow, member: MemberRow, body: Body): MessageRow['reply'] => {
    const answered = data.messages.get(body.reply_to as number);
    // An unsuitable `reply_to` doesn't refuse the message, which is then sent without a reply. The
    // check of chat and visibility keeps a reply from revealing the sender of a message that this
    // member can't see.
    if (answered?.chat_id !== chat.id || !isVisible(answered, member)) return undefined;
    const sender_name = data.users.get(answered.sender_id)?.name ?? chat.title;
    return { id: answered.id, sender_name, quote: check.text(body.quote, 'Цитата', 1000) || undefined };
  };

  routes.on('POST /api/chats/:id/messages', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const key = check.text(body.key, 'Ключ', 60) || undefined;
    // When a client repeats a request with the same key, it gets the stored message instead of
    // creating a second one. This stands before `mayWrite`, so the repeat is answered even if the
    // member may no longer write.
    const taken = key && data.messagesOf(id).findLast((message) => message.key === key && message.sender_id === me.id);
    if (taken) return messageOf(service, taken);
    mayWrite(service, chat, member);
    if (body.price) refuse(400, 'Платные публикации здесь пока не работают');
    // Also refuses types without a rule, such as "system" and "call", so clients can't post these
    // themselves.
    const media = checkMedia(service, body.type, body.media);
    const type = body.type as MessageType;
    const draft = {
      chat_id: id,
      sender_id: me.id,
      type,
      media,
      text: wordsOf(body.text, type),
      reply: replyTo(chat, member, body),
      topic_id: body.topic_id ? check.id(body.topic_id, 'Тема') : undefined,
      saved_folder: chat.saved && body.saved_folder ? check.id(body.saved_folder, 'Папка') : undefined,
      effect: check.text(body.effect, 'Эффект', 30) || undefined,
      key,
    };
    // By now the draft has passed the same checks as a message sent at once.
    if (body.schedule_at) return schedule(service, draft, body.schedule_at);
    return messageOf(service, post(service, draft));
  });

  routes.on('PATCH /api/messages/:id', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    if (message.sender_id !== me.id) refuse(403, 'Изменить можно только своё сообщение');
    if (!EDITABLE.includes(message.type) || message.media?.once) refuse(400, 'Это сообщение нельзя изменить');
    // The message may be visible to somebody who isn't a member, but editing needs a membership.
    mayWrite(service, chat, member ?? refuse(403, 'Вы больше не состоите в этом чате'));
    const text = wordsOf(body.text, message.type);
    // Unchanged text returns early, so the message isn't marked as edited and nobody is told. A
    // missing text counts as empty.
    if (text === (message.text ?? '')) return messageOf(service, message);
    const record = messageOf(service, data.messages.change(message, { text, edited_at: Date.now() }));
    realtime.send(everybody(chat), 'message_edit', record);
    return record;
  });

  routes.on('POST /api/messages/:id/forward', ({ me, id, body }): Message[] => {
    const { message, chat } = seenMessage(service, id, me);
    if (NOT_FORWARDED.includes(message.type) || message.media?.once) refuse(400, 'Это сообщение нельзя переслать');
    const targets = check.ids(body.chat_ids, 'Чаты', 20).map((one) => ownChat(service, one, me));
    // Every target is checked before the first copy is posted. Otherwise a refusal for the third
    // chat would come after two had received the message.
    for (const target of targets) mayWrite(service, target.chat, target.member);
    const { type, text, media } = message;
    // A channel's post is forwarded under the channel's title, not its writer's name. A message
    // that was itself forwarded keeps its first source, however often it is passed on.
    const name = chat.type === 'channel' ? chat.title : (data.users.get(message.sender_id)?.name ?? chat.title);
    const forward_from = message.forward_from ?? { name };
    return targets.map((target) =>
      messageOf(service, post(service, { chat_id: target.chat.id, sender_id: me.id, type, text, media, forward_from })),
    );
  });

  routes.on('POST /api/messages/:id/react', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    mayMeet(service, chat, member ?? refuse(403, 'Реакции ставят участники чата'));
    const emoji = check.text(body.emoji, 'Реакция', 40, 1);
    // Flags consist of regional indicators, and keycaps such as 1️⃣ end in U+20E3. Neither counts
    // as a pictograph, so both need their own alternative.
    if (message.type === 'system' || !/\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u.test(emoji))
      refuse(400, 'Такую реакцию поставить нельзя');

    const reactions = toggle(message.reactions, emoji, me.id);
    // Limits the different emoji, not the people: a 21st emoji is refused, while joining one of
    // the 20 still works.
    if (reactions.length > MAX_REACTIONS) refuse(400, 'У этого сообщения слишком много разных реакций');
    data.messages.change(message, { reactions });
    realtime.send(everybody(chat), 'reactions', { chat_id: chat.id, id, reactions });
    const added = reactions.some((one) => one.emoji === emoji && one.users.includes(me.id));
    // There is no writer to notify if the message has no sender or the sender has left the chat.
    // Taking a reaction away, reacting to one's own message, a muted chat and a channel don't
    // notify either.
    const writer = message.sender_id && data.member(chat.id, message.sender_id);
    if (added && writer && writer.user_id !== me.id && !writer.muted && chat.type !== 'channel')
      realtime.send([writer.user_id], 'notify', { kind: 'reaction', user: faceOf(me), emoji, chat_id: chat.id });
    return { reactions };
  });

  routes.on('GET /api/messages/:id/readers', ({ me, id }) => {
    const { message, chat } = seenMessage(service, id, me);
    if (chat.type !== 'group' || message.sender_id !== me.id) refuse(403, 'Читателей видит автор сообщения в группе');
    // `read` is compared with message ids: a member whose `read` is 57 counts as a reader of 40
    // and 57, but not of 58. The author is left out.
    const readers = [...data.membersOf(chat.id).values()].filter((member) => member.read >= id && member.user_id !== me.id);
    return readers.map((member) => faceOf(data.users.get(member.user_id) as UserRow));
  });

  // Ids without a message are skipped, so repeating a deletion does no harm. A message in a chat
  // that the person isn't a member of refuses the whole request.
  const chosen = (me: UserRow, body: Body) =>
    check
      .ids(body.ids, 'Сообщения', 1000)
      .filter((id) => data.messages.get(id))
      .map((id) => {
        const { message, chat, member } = seenMessage(service, id, me);
        return { message, chat, member: member ?? refuse(403, 'Удалять сообщения могут участники чата') };
      });

  routes.on('POST /api/messages/delete-check', ({ me, body }) => ({
    for_all: chosen(me, body).every(({ chat, member, message }) => mayErase(chat, member, message)),
  }));

  routes.on('POST /api/messages/delete', ({ me, body }) => {
    const forAll = check.flag(body.for_all, 'Удаление');
    const found = chosen(me, body);
    // Messages that this person may not erase for everybody are left alone and counted, without
    // stopping the others. Hiding them for oneself needs no such right.
    const allowed = forAll ? found.filter(({ chat, member, message }) => mayErase(chat, member, message)) : found;
    for (const { message, chat } of allowed) {
      // Hiding keeps the message and adds the person to `hidden_for`. It therefore leaves the pin
      // alone, and only that person's clients are told.
      if (forAll) data.messages.delete(message.id);
      else data.messages.change(message, { hidden_for: [...(message.hidden_for ?? []), me.id] });
      realtime.send(forAll ? everybody(chat) : [me.id], 'message_delete', { chat_id: chat.id, id: message.id });
      if (forAll && chat.pinned_id === message.id) tellPinned(service, chat.id, null);
    }
    // Without these messages the list shows another last one, and the unread count may be lower.
    for (const chat of new Set(allowed.map((one) => one.chat))) {
      for (const member of data.membersOf(chat.id).values()) {
        // The news is worked out for each member separately, so those who are offline or not
        // affected are skipped.
        if (!realtime.online(member.user_id) || !(forAll || member.user_id === me.id)) continue;
        realtime.send([member.user_id], 'chat', { id: chat.id, ...newsOf(service, chat.id, member) });
      }
    }
    // If 5 messages were found and 3 could be erased, the answer is { denied: 2 }.
    const denied = found.length - allowed.length;
    return denied ? { denied } : {};
  });
}
