import type { StaffAction } from '#common/records/admin';
import type { Database } from '../base/database';
import type { Person } from '../base/guests';
import { needAbove } from './roles';

export interface ActionRow {
  id: number;
  action: StaffAction;
  /** Nobody, when it was done at the console. */
  by_id?: number;
  target_id?: number;
  details?: string;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    staff_actions: ActionRow;
  }
}

interface Details {
  by?: Person;
  target_id?: number;
  /** For whoever reads the log: a sum, a reason. What is empty is left out. */
  details?: (string | undefined)[];
  at?: number;
}

/**
 * Writes down what was done to look after the service. Refuses what somebody has done to themselves or an equal: within the
 * transaction of a request, nothing of it has happened then.
 */
export function logForStaff(db: Database, action: StaffAction, { by, target_id, details = [], at = Date.now() }: Details): void {
  const target = db.get('users', target_id);
  // What is done to a bot is done to whoever has made it.
  const person = db.get('users', target?.owner_id) ?? target;
  if (by && person) needAbove(by, person);
  db.add('staff_actions', { action, by_id: by?.id, target_id, details: details.filter(Boolean).join(' · '), created_at: at });
}
