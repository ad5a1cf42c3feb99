import type { StaffRole } from './records/admin';

/** What the staff looks after: `service` is all that only administrators see, money and accounts above all. */
export type Duty = 'support' | 'reports' | 'service';

export const DUTIES: Record<StaffRole, readonly Duty[]> = {
  owner: ['support', 'reports', 'service'],
  admin: ['support', 'reports', 'service'],
  moderator: ['support', 'reports'],
  support: ['support'],
};
