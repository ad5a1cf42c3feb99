import type { CallMode, WatchState } from '#common/types';
import type { Step } from '../base/steps';

/** A call of many that runs, so that it goes on after a restart and knows how long it has lasted. */
export interface GroupCallRow {
  /** A server's voice channel has an id below 0. */
  chat_id: number;
  mode: CallMode;
  /** Who began it; in a stream, who is seen and heard. */
  host: number;
  video?: boolean;
  since: number;
  /** The most that were in it at a time. */
  most: number;
  /** The video that they watch together. */
  watch?: WatchState | null;
}

/** A call of two, for the same reason. */
export interface PairCallRow {
  id: string;
  from_id: number;
  /** The devices that have the call. */
  from_session?: string;
  to_id: number;
  to_session?: string;
  video?: boolean;
  /** When it was answered. */
  since?: number;
  /** Why it ended, for a window that wasn't there to hear it. */
  over?: string;
}

declare module '../base/database' {
  interface Tables {
    pair_calls: PairCallRow;
    group_calls: GroupCallRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE group_calls (
     chat_id INTEGER PRIMARY KEY,
     mode TEXT NOT NULL,
     host INTEGER NOT NULL,
     video BOOL,
     since INTEGER NOT NULL,
     most INTEGER NOT NULL DEFAULT 0
   );`,
  'ALTER TABLE group_calls ADD COLUMN watch JSON;',
  `CREATE TABLE pair_calls (
     id TEXT PRIMARY KEY,
     from_id INTEGER NOT NULL,
     from_session TEXT,
     to_id INTEGER NOT NULL,
     to_session TEXT,
     video BOOL,
     since INTEGER,
     over TEXT
   );`,
];
