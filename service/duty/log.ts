import type { StaffAction } from '#common/records/admin';
import type { Database } from '../base/database';
import type { Person } from '../base/guests';
import { needAbove } from './roles';

export interface ActionRow {
  id: number;
  action: StaffAction;
  /** Missing for commands at the console. */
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
  /** Details for the log, as a sum or a reason. Empty ones are skipped. */
  details?: (string | undefined)[];
  at?: number;
}

/**
 * Writes an action of the staff into the log. Refuses actions about oneself or people of the same or a higher role: within a
 * request, the refusal also undoes the action.
 */
export function logForStaff(db: Database, action: StaffAction, { by, target_id, details = [], at = Date.now() }: Details): void {
  const target = db.get('users', target_id);
  // Actions on a bot count as actions on its owner.
  const person = db.get('users', target?.owner_id) ?? target;
  if (by && person) needAbove(by, person);
  db.add('staff_actions', { action, by_id: by?.id, target_id, details: details.filter(Boolean).join(' · '), created_at: at });
}
