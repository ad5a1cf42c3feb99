import type { StaffRole } from './records/admin';

/** Areas of work of the staff. `service` is for administrators: money, accounts and settings. */
export type Duty = 'support' | 'reports' | 'service';

export const DUTIES: Record<StaffRole, readonly Duty[]> = {
  owner: ['support', 'reports', 'service'],
  admin: ['support', 'reports', 'service'],
  moderator: ['support', 'reports'],
  support: ['support'],
};
