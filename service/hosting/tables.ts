import type { Step } from '../base/steps';

/** The project of a bot that runs here. Its files lie in a folder of their own. */
export interface ProjectRow {
  bot_id: number;
  /** The file that a start runs. */
  entry: string;
  /** Variables by their names, sealed: people keep passwords there. */
  env?: string;
  site: boolean;
  autorestart: boolean;
  /** Whether it is to run: a start of the service starts it, too. */
  wanted?: boolean;
  deployed_at?: number;
  /** Why it stands still. */
  error?: string;
}

/** Something that a bot keeps. */
export interface StorageRow {
  bot_id: number;
  key: string;
  /** JSON. */
  value: string;
}

declare module '../base/database' {
  interface Tables {
    bot_projects: ProjectRow;
    bot_storage: StorageRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE bot_projects (
     bot_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     entry TEXT NOT NULL,
     env TEXT,
     site BOOL NOT NULL,
     autorestart BOOL NOT NULL,
     wanted BOOL,
     deployed_at INTEGER,
     error TEXT
   );
   CREATE TABLE bot_storage (
     bot_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     key TEXT NOT NULL,
     value TEXT NOT NULL,
     PRIMARY KEY (bot_id, key)
   ) WITHOUT ROWID;`,
];
