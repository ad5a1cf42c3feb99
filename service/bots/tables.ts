import type { BotMenu } from '#common/types';
import type { Step } from '../base/steps';
import { DAYS } from './audience';

/** What the owner of a bot decides about it, besides what stands in its row among the people. */
export interface OwnBotRow {
  /** Its number as a user. */
  id: number;
  /** Whoever has it is the bot. */
  token: string;
  webhook?: string;
  menu?: BotMenu | null;
  inline?: boolean;
  inline_placeholder?: string;
  /** Somebody else has made it and gave it away. */
  given?: boolean;
  /** How many things it has been told: each has its number. */
  heard?: number;
}

declare module '../people/tables' {
  interface UserRow {
    /** Whose bot it is. The service's own have nobody. */
    owner_id?: number;
  }
}

declare module '../messages/tables' {
  interface MessageRow {
    /** The bot that found what somebody sent. */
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
