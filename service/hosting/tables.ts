import type { Step } from '../base/steps';

/** A bot's project. Its files are in a folder of their own. */
export interface ProjectRow {
  bot_id: number;
  /** The file that runs first. */
  entry: string;
  /** Environment variables, sealed, since they may be passwords. */
  env?: string;
  site: boolean;
  autorestart: boolean;
  /** Whether the bot should run, also after a restart of the service. */
  wanted?: boolean;
  deployed_at?: number;
  /** Why it has stopped. */
  error?: string;
}

/** A value in a bot's storage. */
export interface StorageRow {
  bot_id: number;
  key: string;
  /** As JSON. */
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
