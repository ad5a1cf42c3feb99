import type { Message, MessageType, Reaction } from '#common/types';
import type { Step } from '../base/steps';

/**
 * A message. Except for `sender_id` and `reply`, all readers get its fields as they are: what only some may see has a table of its
 * own.
 */
export interface MessageRow
  extends Pick<Message, 'chat_id' | 'topic_id' | 'created_at' | 'edited_at' | 'media' | 'effect' | 'forward_from' | 'saved_folder'>,
    Pick<Message, 'reply_markup'> {
  id: number;
  type: MessageType;
  text?: string;
  /** Missing in service messages. */
  sender_id?: number;
  reply?: { id: number; sender_name: string; quote?: string };
  reactions?: Reaction[];
  /** Views by people outside this service. */
  views?: number;
  /** The `key` of the request that sent it. */
  key?: string;
  /** Further words by which search finds it. Clients don't get them. */
  found_by?: string | null;
}

/** A message that a user has deleted for themselves. */
export interface HiddenRow {
  message_id: number;
  user_id: number;
}

/** A mention that a user hasn't seen yet. */
export interface MentionRow {
  user_id: number;
  chat_id: number;
  message_id: number;
}

declare module '../chats/tables' {
  interface ChatRow {
    /** A number that changes each time messages of the chat get new ids. */
    renumbered?: number;
  }
  interface TopicRow {
    /** The topic's pinned message. That of the general topic is in the chat's row. */
    pinned_id?: number | null;
  }
}

declare module '../base/database' {
  interface Tables {
    messages: MessageRow;
    hidden: HiddenRow;
    mentions: MentionRow;
    renumbered: { old: number; message_id: number };
  }
}

export const steps: Step[] = [
  `CREATE TABLE messages (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     topic_id INTEGER,
     sender_id INTEGER,
     type TEXT NOT NULL,
     text TEXT NOT NULL DEFAULT '',
     media JSON,
     reply JSON,
     forward_from JSON,
     reactions JSON,
     reply_markup JSON,
     effect TEXT,
     saved_folder INTEGER,
     views INTEGER,
     key TEXT,
     created_at INTEGER NOT NULL,
     edited_at INTEGER
   );
   CREATE INDEX messages_by_chat ON messages (chat_id, id, type, sender_id);
   CREATE INDEX messages_by_topic ON messages (chat_id, topic_id, id) WHERE topic_id IS NOT NULL;
   CREATE INDEX messages_by_key ON messages (sender_id, key) WHERE key IS NOT NULL;
   CREATE TABLE hidden (
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL,
     PRIMARY KEY (message_id, user_id)
   ) WITHOUT ROWID;
   CREATE TABLE mentions (
     user_id INTEGER NOT NULL,
     chat_id INTEGER NOT NULL,
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     PRIMARY KEY (user_id, chat_id, message_id)
   ) WITHOUT ROWID;
   CREATE INDEX mentions_by_message ON mentions (message_id);`,
  (db, journal) => {
    if (!journal) return;
    for (const { hidden_for = [], ...row } of journal.rows<MessageRow & { hidden_for?: number[] }>('messages')) {
      db.add('messages', row);
      for (const user_id of hidden_for) db.add('hidden', { message_id: row.id, user_id });
    }
    for (const { chat_id, user_id, mentions = [] } of journal.rows<MentionRow & { mentions?: number[] }>('members'))
      for (const message_id of mentions) if (db.get('messages', message_id)) db.add('mentions', { user_id, chat_id, message_id });
    journal.keepCounting(db, 'messages');
  },
  // The earlier ids of messages that moved to make room for an imported history.
  `CREATE TABLE renumbered (
     old INTEGER PRIMARY KEY,
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE
   );
   CREATE INDEX renumbered_by_message ON renumbered (message_id);
   ALTER TABLE chats ADD COLUMN renumbered INTEGER;`,
  'DROP INDEX messages_by_key',
  // The index includes messages without a topic: otherwise no query for a single topic could use it.
  `DROP INDEX messages_by_topic;
   CREATE INDEX messages_by_topic ON messages (chat_id, topic_id, id);`,
  // For flood control and slow mode, which look up a sender's last messages with every new one.
  'CREATE INDEX messages_by_sender ON messages (sender_id, chat_id, created_at) WHERE sender_id IS NOT NULL',
  // For closing an account.
  'CREATE INDEX hidden_by_user ON hidden (user_id)',
  'ALTER TABLE messages ADD COLUMN found_by TEXT',
  `ALTER TABLE topics ADD COLUMN pinned_id INTEGER REFERENCES messages ON DELETE SET NULL;
   CREATE INDEX topics_by_pinned ON topics (pinned_id) WHERE pinned_id IS NOT NULL;
   UPDATE topics SET pinned_id = (
     SELECT messages.id FROM chats JOIN messages ON messages.id = chats.pinned_id WHERE chats.id = topics.chat_id AND topic_id = topics.id);
   UPDATE chats SET pinned_id = NULL WHERE forum AND pinned_id IN (SELECT id FROM messages WHERE topic_id IS NOT NULL);`,
];
