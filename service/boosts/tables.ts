import type { Step } from '../base/steps';

/** Votes of one person for a chat or bot. */
export interface BoostRow {
  id: number;
  /** Missing for votes from outside the service. */
  user_id?: number;
  chat_id?: number;
  bot_id?: number;
  count: number;
  bought?: boolean;
  /** When bought votes end. */
  until?: number;
}

declare module '../base/database' {
  interface Tables {
    boosts: BoostRow;
  }
}

declare module '../chats/tables' {
  interface ChatRow {
    /** Looks that votes have unlocked: a wallpaper for all members, and a frame around the avatar. */
    wallpaper?: string | null;
    frame?: string | null;
    /** The staff has given them, whatever the level. */
    look_given?: boolean;
  }
}

declare module '../people/tables' {
  interface UserRow {
    /** The frame around a bot's avatar. */
    bot_frame?: string | null;
    look_given?: boolean;
  }
}

export const steps: Step[] = [
  `CREATE TABLE boosts (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER REFERENCES users ON DELETE CASCADE,
     chat_id INTEGER REFERENCES chats ON DELETE CASCADE,
     bot_id INTEGER REFERENCES users ON DELETE CASCADE,
     count INTEGER NOT NULL,
     bought BOOL,
     until INTEGER,
     CHECK ((chat_id IS NULL) <> (bot_id IS NULL))
   );
   CREATE INDEX boosts_by_chat ON boosts (chat_id, count) WHERE chat_id IS NOT NULL;
   CREATE INDEX boosts_by_bot ON boosts (bot_id, count) WHERE bot_id IS NOT NULL;
   CREATE INDEX boosts_by_user ON boosts (user_id);
   ALTER TABLE chats ADD COLUMN wallpaper TEXT;
   ALTER TABLE chats ADD COLUMN frame TEXT;
   ALTER TABLE chats ADD COLUMN look_given BOOL;
   ALTER TABLE users ADD COLUMN bot_frame TEXT;
   ALTER TABLE users ADD COLUMN look_given BOOL;`,
  // The price of earlier votes is in `entries`. Bought votes last a whole number of days.
  `INSERT INTO deals (buyer_id, kind, thing, chat_id, title, paid, fee, tied, since, until, waits, at)
   SELECT boosts.user_id, 'shop', iif(chat_id, 'chat ' || chat_id, 'bot ' || bot_id), chat_id, comment, -amount, 0, -amount, created_at, until, FALSE, created_at
   FROM boosts JOIN accounts ON accounts.user_id = boosts.user_id
   JOIN entries ON account_id = accounts.id AND kind = 'shop' AND comment LIKE 'Голоса: %' AND (until - created_at) % 86400000 < 1000
   WHERE bought AND until > created_at
   GROUP BY entries.id;`,
];
