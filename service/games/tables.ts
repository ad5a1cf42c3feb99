import type { Step } from '../base/steps';

/** Somebody who plays a bot's game, by the message with the game. */
export interface PlayerRow {
  message_id: number;
  user_id: number;
  /** The game's page sends this with the result, to say whose it is. */
  key: string;
  /** Their best result. */
  score?: number;
}

declare module '../base/database' {
  interface Tables {
    game_players: PlayerRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE game_players (
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     key TEXT NOT NULL UNIQUE,
     score INTEGER,
     PRIMARY KEY (message_id, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX game_players_by_score ON game_players (message_id, score) WHERE score IS NOT NULL;`,
  'CREATE INDEX game_players_by_user ON game_players (user_id)',
];
