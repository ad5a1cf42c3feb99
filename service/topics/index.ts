/*
 * Serves the topics of groups: listing, adding, editing, deleting, muting and reading them, and
 * turning a group into a forum or a server. A route first finds the chat and the member, then
 * checks rights, changes the rows and at last tells the people concerned. What one person has read
 * or muted is kept in `topic_places`, by chat, user and topic. Topic 0 is the general one: it has
 * no row in `topics`, and its messages have a null `topic_id`.
 */
import { LENGTHS } from '#common/limits';
import type { Topic } from '#common/types';
import * as check from '../base/check';
import type { Database } from '../base/database';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { ownChat, seenChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { lastMessage, tellChat } from '../chats/members';
import { ChatRights, may, need } from '../chats/rights';
import type { ChatRow, MemberRow, TopicFields, TopicRow } from '../chats/tables';
import { newsOf, unreadOf } from '../messages/news';
import { tellPinned } from '../messages/pinned';
import { readChat, readTopic } from '../messages/reading';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';
import { changeTopic } from './changing';
import { tellAccess, tellTopics, topicsFor } from './records';

/** Topics of groups, which are the channels of a server. */

const MOST_TOPICS = 500;
/** The fields that everybody who edits a topic can change. */
const LOOKS = {
  title: (value: unknown) => check.text(value, 'Название', LENGTHS.topic, 1),
  icon: (value: unknown) => check.text(value, 'Значок', 32) || null,
  // Larger numbers are lowered to the last colour: 12 becomes 7.
  color: (value: unknown) => Math.min(check.id(value, 'Цвет'), 7),
};

/**
 * Reads only the fields that were sent, so the others keep their values: a body with just a title
 * gives just a title. Unknown keys are dropped, which keeps a request from setting other columns.
 */
const looksFrom = (body: Body): TopicFields =>
  Object.fromEntries(Object.entries(LOOKS).flatMap(([key, read]) => (key in body ? [[key, read(body[key])]] : [])));

/** Copies the read mark of a whole chat to each of its topics, in one chat or in all. */
const markTopics = (db: Database, chatId: number | null = null): void =>
  void db.run`
    INSERT INTO topic_places (chat_id, user_id, topic_id, read)
    SELECT chat_id, user_id, parts.id, read FROM members
    JOIN (SELECT id AS chat_id, 0 AS id FROM chats WHERE forum UNION ALL SELECT chat_id, id FROM topics) AS parts USING (chat_id)
    WHERE ${chatId} IS NULL OR chat_id = ${chatId}
    ON CONFLICT DO UPDATE SET read = max(coalesce(read, 0), excluded.read)`;

/** Adds a topic at the end. */
export function addTopic({ db }: Service, { id: chat_id }: ChatRow, me: { id: number }, fields: TopicFields & { title: string }): TopicRow {
  // The general topic is not counted, as it has no row here.
  if (db.number`SELECT count(*) FROM topics WHERE chat_id = ${chat_id}` >= MOST_TOPICS) refuse(400, `Можно создать до ${MOST_TOPICS}`);
  // Uses the highest position and not the count, so deleting a topic cannot make two share a
  // place: with 1, 2 and 4 left, the next is 5.
  const position = 1 + db.number`SELECT max(position) FROM topics WHERE chat_id = ${chat_id}`;
  // `chat_id` and `created_by` come after the fields, so the fields cannot override them.
  return db.add('topics', { position, ...fields, chat_id, created_by: me.id });
}

/** The record of one topic for a user. */
export function topicFor(service: Service, chat: ChatRow, id: number, me: UserRow): Topic {
  // Searches the list of visible topics, so a hidden topic gives the same 404 as one that does not
  // exist.
  const member = service.db.get('members', chat.id, me.id);
  return (
    topicsFor(service, new ChatRights(service, chat), member, me.id).find((topic) => topic.id === id) ?? refuse(404, 'Тема не найдена')
  );
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  events.on('chat record', ({ record, chat, member }) => {
    if (chat.forum === undefined) return;
    Object.assign(record, { forum: chat.forum, server: !!chat.server });
    // Muting is personal, so the list is added only when the record is made for a member.
    if (member)
      record.muted_topics = db.values`SELECT topic_id FROM topic_places WHERE chat_id = ${chat.id} AND user_id = ${member.user_id} AND muted`;
  });

  // The common entry of the routes that need a chat with topics.
  const forumOf = (id: number, me: UserRow): { chat: ChatRow; member: MemberRow } => {
    const found = ownChat(service, id, me);
    return found.chat.forum ? found : refuse(400, 'В этой группе нет тем');
  };

  routes.on('GET /api/chats/:id/topics', ({ me, id }) => {
    // The member can be undefined here. Such a reader still gets the topics that the rights allow,
    // but no unread counts.
    const { chat, member } = seenChat(service, id, me);
    if (!chat.forum) refuse(400, 'В этой группе нет тем');
    const rights = new ChatRights(service, chat);
    const topics = topicsFor(service, rights, member, me.id);
    // Channels keep their order. In other groups, the last active topic comes first.
    const order = ({ pinned, last_message }: Topic) => (pinned ? Number.MAX_SAFE_INTEGER / 2 : 0) + (last_message?.id ?? 0);
    // Half of the largest exact integer puts a pinned topic without messages above an unpinned one
    // whose last message is 900, and leaves room to add a message id exactly. Topics with neither
    // get 0 and go last.
    if (!chat.server) topics.sort((a, b) => order(b) - order(a));
    const is_staff = rights.of(member).has('manage_channels');
    // Follows the check in the route that adds topics: managers in a server, and also members who
    // can write in other groups.
    return { topics, can_create: is_staff || (!chat.server && !!member && may(service, chat, member, 'send_messages')), is_staff };
  });

  routes.keyed('POST /api/chats/:id/topics', ({ me, id, body }) => {
    const { chat, member } = forumOf(id, me);
    need(service, chat, member, chat.server ? 'manage_channels' : 'send_messages');
    // The title is read again by itself, because `looksFrom` skips a missing one and a new topic
    // must have it.
    const topic = addTopic(service, chat, me, { ...looksFrom(body), title: LOOKS.title(body.title) });
    logOnServer(service, id, 'channel_create', me, { target: topic.title, topic_id: topic.id });
    tellTopics(service, id);
    return topicFor(service, chat, topic.id, me);
  });

  /** A topic that this user can edit: with the right for all topics, or, if `own`, as its author. */
  const editedTopic = (id: number, me: UserRow, own: boolean) => {
    const topic = db.get('topics', id) ?? refuse(404, 'Тема не найдена');
    const { chat, member } = forumOf(topic.chat_id, me);
    // Checked before the rights, so a hidden topic looks the same as a missing one.
    if (!new ChatRights(service, chat).sees(member, id)) refuse(404, 'Тема не найдена');
    const isOwn = own && !chat.server && topic.created_by === me.id;
    // Everybody reads the title, so authors need the right to write.
    need(service, chat, member, isOwn ? 'send_messages' : 'manage_channels');
    return { topic, chat };
  };

  routes.on('PATCH /api/topics/:id', ({ me, id, body }) => {
    // Authors cannot pin: a body with `pinned` always needs `manage_channels`. An author can still
    // send a title together with `closed`.
    const { chat } = editedTopic(id, me, !('pinned' in body));
    const changes = looksFrom(body);
    if ('pinned' in body) changes.pinned = check.flag(body.pinned, 'Закрепление');
    if ('closed' in body) changes.closed = check.flag(body.closed, 'Закрытие');
    changeTopic(service, { chat, id, by: me }, changes);
    return topicFor(service, chat, id, me);
  });

  routes.on('DELETE /api/topics/:id', ({ me, id }) => {
    const { topic, chat } = editedTopic(id, me, false);
    // Loaded before the rows are deleted, since each message is passed to the `deleted` event
    // afterwards.
    const messages = db.all<MessageRow>`SELECT * FROM messages WHERE chat_id = ${chat.id} AND topic_id = ${id}`;
    // Checked before the topic's exceptions are deleted: the name of a hidden channel must not reach everybody.
    const restricted = !!new ChatRights(service, chat).overwritesOf(topic);
    db.delete('topics', id);
    db.run`DELETE FROM topic_places WHERE topic_id = ${id} AND topic_id`;
    db.run`DELETE FROM messages WHERE chat_id = ${chat.id} AND topic_id = ${id}`;
    for (const message of messages) events.tell('deleted', { message });
    events.tell('topic gone', { chat, topic });
    if (topic.pinned_id) tellPinned(service, chat.id);
    logOnServer(service, chat.id, 'channel_delete', me, { target: topic.title, topic_id: restricted ? id : undefined });
    tellChat(service, chat.id, 'topic:deleted', { chat_id: chat.id, topic_id: id });
    // The last message or unread count of the chat may have come from this topic, so the chat list
    // is updated too.
    tellAccess(service, chat.id);
  });

  routes.on('POST /api/chats/:id/topics/general', ({ me, id, body }) => {
    const { chat, member } = forumOf(id, me);
    need(service, chat, member, 'manage_channels', undefined, 0);
    changeTopic(service, { chat, id: 0, by: me }, { closed: check.flag(body.closed, 'Закрытие') });
    // The settings of the general topic are in the chat's row, and `chat` was loaded before the
    // change.
    return topicFor(service, db.get('chats', id) ?? chat, 0, me);
  });

  // Finds where a member's marks for one topic are kept. Muting and reading both go through it, so
  // neither works on a topic that the member cannot see.
  const placeIn = (id: number, topic_id: number, me: UserRow) => {
    const { chat, member } = forumOf(id, me);
    if (!new ChatRights(service, chat).sees(member, topic_id)) refuse(404, 'Тема не найдена');
    return { chat, member, key: { chat_id: id, user_id: me.id, topic_id } };
  };

  routes.on('POST /api/chats/:id/topics/:topic_id/mute', ({ me, id, topic_id, body }) => {
    const { key } = placeIn(id, topic_id, me);
    db.put('topic_places', { ...key, muted: check.flag(body.muted, 'Уведомления') });
    // Sends the full list and not just the change, to this user alone.
    const muted_topics = db.values<number>`SELECT topic_id FROM topic_places WHERE chat_id = ${id} AND user_id = ${me.id} AND muted`;
    realtime.send([me.id], 'chat', { id, muted_topics });
  });

  routes.on('POST /api/chats/:id/topics/:topic_id/read', ({ me, id, topic_id, body }) => {
    const { chat, member } = placeIn(id, topic_id, me);
    // A mark past the last message would cover messages not yet written: if 900 is sent while the
    // last is 750, 750 is used.
    const read = Math.min(check.id(body.message_id, 'Сообщение'), lastMessage(service, id));
    readTopic(service, chat, member, topic_id, read);
    // Mentions up to the mark are removed in this topic only. For topic 0 the value becomes null,
    // which `IS` can match and `=` cannot.
    db.run`
      DELETE FROM mentions WHERE user_id = ${me.id} AND chat_id = ${id} AND message_id <= ${read}
        AND message_id IN (SELECT id FROM messages WHERE chat_id = ${id} AND topic_id IS ${topic_id || null})`;
    // When all topics are read, so is the chat.
    if (!unreadOf(service, chat, member)) readChat(service, chat, member, lastMessage(service, id));
    // Loaded again, because `readChat` may have moved the mark of the whole chat.
    const now = db.get('members', id, me.id) as MemberRow;
    const { unread, mentions } = newsOf(service, chat, me.id, now);
    realtime.send([me.id], 'chat', { id, unread, mentions });
    return { unread };
  });

  routes.on('POST /api/chats/:id/forum', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    // Servers are refused, since their channels are topics and the route below keeps `forum` on
    // for them.
    if (chat.type !== 'group' || chat.server) refuse(400, 'Темы бывают в группах');
    need(service, chat, member, 'change_info', 'Темы включают администраторы');
    return become(chat, me, { forum: check.flag(body.enabled, 'Темы') });
  });

  routes.on('POST /api/chats/:id/server', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'group') refuse(400, 'Сервером может стать группа');
    // Depends on the role itself, so no other right is enough.
    if (member.role !== 'owner') refuse(403, 'Сервером группу делает владелец');
    // A group has no exceptions for topics: hidden channels would be open to everybody.
    if (!check.flag(body.enabled, 'Сервер') && new ChatRights(service, chat).hasOverwrites())
      refuse(400, 'На сервере есть каналы со своими правами: сначала удалите эти права');
    // `forum` is set in both directions: a server that is turned off becomes a group with topics.
    // `enabled` has already gone through `check.flag` above.
    return become(chat, me, { server: body.enabled as boolean, forum: true });
  });

  // Stores the new kind of the group, then sends each reader their own record of it.
  const become = (chat: ChatRow, me: UserRow, changes: Pick<ChatRow, 'forum' | 'server'>) => {
    const changed = db.change('chats', chat, changes);
    // Must follow the change, because `markTopics` adds the general topic only to chats where
    // `forum` is already set. The larger mark wins: with the chat read to 55, a topic at 40 moves
    // to 55 and one at 60 stays.
    if (changes.forum && !chat.forum) markTopics(db, chat.id);
    tellChat(service, chat.id, 'chat', (reader) => chatFor(service, changed, reader));
    tellTopics(service, chat.id);
    return chatFor(service, changed, me.id);
  };
}

declare module '../base/service' {
  interface Happenings {
    /** A topic was deleted with its messages. */
    'topic gone': { chat: ChatRow; topic: TopicRow };
  }
}

/**
 * The step and the seed both run `markTopics` on all chats. Repeating it is harmless, as a mark
 * never goes down.
 */
export default {
  needs: ['messages', 'community'],
  steps: [(db) => markTopics(db)],
  start,
  talks: [
    {
      file: 'dacha',
      type: 'group',
      who: 'anya viktor oksana pavel marina',
      chat: { title: 'Дачный вопрос', description: 'Грядки, баня и соседский кот', forum: true },
      places: { viktor: { role: 'admin' } },
    },
  ],
  // Finds the topics by title, so these must match the stored titles exactly; one that matches
  // nothing is skipped. The author becomes the admin of the topic's chat.
  seed({ service }) {
    const { db } = service;
    markTopics(db);
    for (const [title, icon] of [
      ['Рассада', '🌱'],
      ['Баня', '🔥'],
      ['Соседский кот', '🐈'],
    ])
      db.run`UPDATE topics SET icon = ${icon}, created_by = (SELECT user_id FROM members WHERE chat_id = topics.chat_id AND role = 'admin') WHERE title = ${title}`;
  },
} satisfies Area;
