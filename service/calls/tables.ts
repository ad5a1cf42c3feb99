import type { CallMode, WatchState } from '#common/types';
import type { Step } from '../base/steps';

/** A group call. Stored so that it goes on after a restart. */
export interface GroupCallRow {
  /** Negative for a server's voice channel. */
  chat_id: number;
  mode: CallMode;
  /** Who began it. In a stream, the person on air. */
  host: number;
  video?: boolean;
  since: number;
  /** The highest number of participants so far. */
  most: number;
  /** The video that they watch together. */
  watch?: WatchState | null;
}

/** A call between two people. Stored so that it goes on after a restart. */
export interface PairCallRow {
  id: string;
  from_id: number;
  /** The devices with the call. */
  from_session?: string;
  to_id: number;
  to_session?: string;
  video?: boolean;
  /** When it was answered. */
  since?: number;
  /** Why it ended, for a window that was offline then. */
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
