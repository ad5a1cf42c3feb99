/*
 * Takes requests to send and to edit messages. Sending settles the chat, the topic and the kind of
 * message first, builds a draft from the checked body, and then either says it at once or leaves
 * it to wait. Editing starts from the stored message instead, and tells the change to listeners
 * and readers. Both end by building the record as the person who asked sees it.
 */
import { LENGTHS } from '#common/limits';
import { canEdit } from '#common/messages/kinds';
import { standsIn } from '#common/messages/letters';
import type { Message, MessageType } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, OwnCall } from '../base/routes';
import type { Service } from '../base/service';
import { mayWrite, ownChat } from '../chats/access';
import { tellReaders } from '../chats/members';
import { may, topicOf } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { seenMessage } from './access';
import { kindOf } from './kinds';
import { numberNow } from './moving';
import type { Draft } from './posting';
import { messageFor, messageForEach } from './records';
import { prepare, say } from './saying';
import { schedule, waitsUntil } from './scheduled';
import type { MessageRow } from './tables';
import { isVisible } from './visible';

/** The text of a message. Only messages with media can do without. */
function wordsOf(text: unknown, type: MessageType, longest: number = LENGTHS.message): string {
  // Blank text is refused for type `text`; for other types the result is an empty string.
  return check.text(text, 'Сообщение', longest) || (type === 'text' ? refuse(400, 'Сообщение не может быть пустым') : '');
}

/** The record of a sent message for its sender. */
export function sentFor(service: Service, id: number, me: UserRow): Message {
  // A message may have got a new id since it was sent, so the number is looked up before the row.
  // The row can also be gone by now.
  const message = service.db.get('messages', numberNow(service, id)) ?? refuse(404, 'Сообщение уже удалено');
  return messageFor(service, message, me.id);
}

/** Requests to send and edit messages. */
export function sending(service: Service): void {
  const { db, events, routes } = service;

  const replyTo = (chat: ChatRow, member: MemberRow, body: Body, topic_id: MessageRow['topic_id']): MessageRow['reply'] => {
    const answered = body.reply_to ? db.get('messages', numberNow(service, check.id(body.reply_to, 'Ответ'))) : undefined;
    // Without an answered message, `undefined !== chat.id` holds, so this one test covers a
    // missing `reply_to`, a deleted message and one of another chat. The new message then goes out
    // without a reply instead of being refused.
    if (answered?.chat_id !== chat.id || !isVisible(service, answered, member)) return undefined;
    // A reply stays within its topic: readers of one topic may not see the other.
    if (topicOf(chat, answered) !== topicOf(chat, { topic_id })) return undefined;
    const sender_name = db.get('users', answered.sender_id)?.name ?? chat.title;
    const quote = check.text(body.quote, 'Цитата', LENGTHS.quote);
    // Keeps a quote only if the message has these words: it may have been edited, or the quote made up.
    return { id: answered.id, sender_name, quote: quote && standsIn(quote, answered.text) ? quote : undefined };
  };

  // Gives back just an id under `sent` or `waits`. The second function of the keyed route below
  // tells the two apart by that name and builds the answer.
  const send = ({ me, id, body }: OwnCall & { id: number }): { sent: number } | { waits: number } => {
    const { chat, member } = ownChat(service, id, me);
    const topic_id = mayWrite(service, chat, member, body.topic_id);
    const kind = kindOf(service, body.type);
    // A kind that is unknown and one without a `check` end here alike, so the cast of `body.type`
    // below comes after the type has been looked up.
    const keep = kind?.check ?? refuse(400, 'Такие сообщения здесь пока нельзя отправить');
    const type = body.type as MessageType;
    const draft: Draft = {
      chat_id: id,
      sender_id: me.id,
      type,
      media: keep(service, body.media ? check.fields(body.media, 'Вложение') : {}),
      text: wordsOf(body.text, type, kind?.longest),
      reply: replyTo(chat, member, body, topic_id),
      topic_id,
      saved_folder: chat.saved && body.saved_folder ? check.id(body.saved_folder, 'Папка') : undefined,
      effect: check.text(body.effect, 'Эффект', 30) || undefined,
      key: check.text(body.key, 'Ключ', 60) || undefined,
    };
    if (!body.schedule_at) return { sent: say(service, { chat, member }, draft, body).id };
    // Runs before `schedule`, so a draft that fails here isn't left waiting.
    prepare(service, { chat, member }, draft, body);
    return { waits: schedule(service, draft, body.schedule_at).id };
  };
  // The time comes from the request being answered: a repeat with the same key and a later
  // `schedule_at` moves the waiting text.
  routes.keyed('POST /api/chats/:id/messages', send, (made, { me, body }) =>
    'sent' in made ? sentFor(service, made.sent, me) : waitsUntil(service, made.waits, body.schedule_at),
  );

  routes.on('PATCH /api/messages/:id', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    const edits = chat.type === 'channel' && may(service, chat, member, 'edit_messages');
    if (message.sender_id !== me.id && !edits) refuse(403, 'Изменить можно только своё сообщение');
    if (!canEdit(message)) refuse(400, 'Это сообщение нельзя изменить');
    // A message can be visible without a membership, for instance in a public chat that its sender
    // has left. Seeing it isn't enough to edit it.
    const writer = member ?? refuse(403, 'Вы больше не состоите в этом чате');
    // Whoever edits the posts of a channel doesn't need the right to write.
    if (!edits) mayWrite(service, chat, writer, message.topic_id);
    const text = wordsOf(body.text, message.type);
    // Unchanged text ends here, so `edited_at` stays as it was and nobody is told of an edit.
    if (text === message.text) return messageFor(service, message, me.id);
    // Told while the database still has the old text; `worded` follows with the changed row.
    events.tell('saying', { chat, member: writer, topic_id: message.topic_id, text, isNew: false });
    const changed = db.change('messages', message, { text, edited_at: Date.now() });
    events.tell('worded', changed);
    tellReaders(service, message, 'message_edit', messageForEach(service, changed));
    return messageFor(service, changed, me.id);
  });
}
