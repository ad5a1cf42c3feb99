import type { BotMenu } from '#common/types';
import type { Step } from '../base/steps';
import { DAYS } from './audience';

/** The settings of a person's bot. Its name and the like are in `users`. */
export interface OwnBotRow {
  /** The bot's user id. */
  id: number;
  /** The sealed token. */
  token: string;
  webhook?: string;
  menu?: BotMenu | null;
  inline?: boolean;
  inline_placeholder?: string;
  /** Its owner got it from somebody else. */
  given?: boolean;
  /** The id of its last update. */
  heard?: number;
}

declare module '../people/tables' {
  interface UserRow {
    /** The owner of a person's bot. */
    owner_id?: number;
  }
}

declare module '../messages/tables' {
  interface MessageRow {
    /** The inline bot through which the message was found. */
    via_bot?: { id: number; username: string };
  }
}

declare module '../base/database' {
  interface Tables {
    own_bots: OwnBotRow;
  }
}

export const steps: Step[] = [
  'ALTER TABLE messages ADD COLUMN via_bot JSON',
  'ALTER TABLE users ADD COLUMN owner_id INTEGER',
  `CREATE TABLE own_bots (
     id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     token TEXT NOT NULL UNIQUE,
     webhook TEXT,
     menu JSON,
     inline BOOL,
     inline_placeholder TEXT
   );
   CREATE INDEX users_by_owner ON users (owner_id) WHERE owner_id IS NOT NULL;`,
  DAYS,
  'ALTER TABLE own_bots ADD COLUMN heard INTEGER',
  'CREATE INDEX bot_days_by_user ON bot_days (user_id)',
  'ALTER TABLE own_bots ADD COLUMN given BOOL',
];
