/*
 * Describes the push tables twice, as row types merged into the database's Tables and as the SQL
 * that creates them, so a column changed in one has to change in the other.
 */
import type { JsonWebKey } from 'node:crypto';
import type { Step } from '../base/steps';
import type { PushKeys } from './encrypt';

/** A browser's push subscription. It ends with the session. */
export interface SubscriptionRow {
  /**
   * The primary key, so an endpoint has one row and belongs to one session and user.
   */
  endpoint: string;
  session_id: string;
  user_id: number;
  keys: PushKeys;
}

declare module '../base/database' {
  interface Tables {
    push_key: { id: number; jwk: JsonWebKey };
    push_subscriptions: SubscriptionRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE push_key (id INTEGER PRIMARY KEY, jwk JSON NOT NULL);
   CREATE TABLE push_subscriptions (
     endpoint TEXT PRIMARY KEY,
     session_id TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     keys JSON NOT NULL
   );
   CREATE INDEX push_subscriptions_by_user ON push_subscriptions (user_id);
   CREATE INDEX push_subscriptions_by_session ON push_subscriptions (session_id);`,
];
