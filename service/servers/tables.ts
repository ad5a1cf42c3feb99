/*
 * Gives servers their storage: events and the people going to them, catalogue listings, automod
 * settings, and extra columns on chats and stickers. The declarations merge into the shared
 * Tables, ChatRow and StickerRow interfaces, so typed database calls know the new fields, while
 * the SQL in steps creates the matching columns. A change to a column has to be made in both
 * places, since the compiler can't compare a type with SQL text.
 */
import type { Automod, ServerEvent } from '#common/records/server';
import type { Step } from '../base/steps';

interface EventRow extends Pick<ServerEvent, 'id' | 'title' | 'description' | 'starts_at' | 'place'> {
  chat_id: number;
  created_by: number;
  /**
   * Null for an event without a set end; the column allows it, unlike starts_at.
   */
  ends_at?: number | null;
  /** The channel of the event, 0 for the general one. */
  topic_id?: number | null;
  cover?: string | null;
}

/** A server's entry in the catalogue. */
interface ListingRow {
  chat_id: number;
  listed: boolean;
  /**
   * An array here but a JSON column in the table, as are tags and the automod settings.
   */
  games: string[];
  tags: string[];
}

declare module '../base/database' {
  interface Tables {
    server_events: EventRow;
    /**
     * The pair is the primary key, so a person counts once per event.
     */
    server_goers: { event_id: number; user_id: number };
    server_listings: ListingRow;
    automod: { chat_id: number; settings: Automod };
  }
}

declare module '../chats/tables' {
  interface ChatRow {
    /**
     * The columns are added to existing chats without a default, so older rows hold null.
     */
    website?: string | null;
    voice_sounds?: boolean;
    /** Where members of voice channels are moved after so many minutes of silence. */
    afk_channel?: number | null;
    afk_timeout?: number | null;
  }
}

declare module '../stickers/tables' {
  interface StickerRow {
    /** The name of a server's emoji. */
    name?: string;
  }
}

export type { EventRow, ListingRow };

/**
 * server_goers refers to server_events, so it is created after it. Deleting a chat cascades to its
 * events and from there to their goers. The last index is needed because the primary key begins
 * with event_id and doesn't help to find the events of one user.
 */
export const steps: Step[] = [
  `ALTER TABLE chats ADD COLUMN website TEXT;
   ALTER TABLE chats ADD COLUMN voice_sounds BOOL;
   ALTER TABLE chats ADD COLUMN afk_channel INTEGER;
   ALTER TABLE chats ADD COLUMN afk_timeout INTEGER;
   ALTER TABLE stickers ADD COLUMN name TEXT;
   CREATE TABLE server_events (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     created_by INTEGER NOT NULL,
     title TEXT NOT NULL,
     description TEXT NOT NULL,
     starts_at INTEGER NOT NULL,
     ends_at INTEGER,
     topic_id INTEGER,
     place TEXT NOT NULL,
     cover TEXT
   );
   CREATE INDEX server_events_by_chat ON server_events (chat_id, starts_at);
   CREATE TABLE server_goers (
     event_id INTEGER NOT NULL REFERENCES server_events ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     PRIMARY KEY (event_id, user_id)
   ) WITHOUT ROWID;
   CREATE TABLE server_listings (
     chat_id INTEGER PRIMARY KEY REFERENCES chats ON DELETE CASCADE,
     listed BOOL NOT NULL,
     games JSON NOT NULL,
     tags JSON NOT NULL
   );
   CREATE TABLE automod (
     chat_id INTEGER PRIMARY KEY REFERENCES chats ON DELETE CASCADE,
     settings JSON NOT NULL
   );`,
  'CREATE INDEX server_goers_by_user ON server_goers (user_id)',
];
