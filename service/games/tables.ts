import type { Step } from '../base/steps';

/** Somebody who plays a bot's game, in the message that offers it. */
export interface PlayerRow {
  message_id: number;
  user_id: number;
  /** By this the game's page tells who has scored. */
  key: string;
  /** Their best result, once they have one. */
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
