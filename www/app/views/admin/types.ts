import type {} from '#core/events';
import type { User } from '#core/types';

export type StaffRole = 'owner' | 'admin' | 'moderator' | 'support';

/** What waits for the people who look after the service. Each has only the numbers of what is theirs. */
export interface StaffCounts {
  withdrawals?: number;
  verifications?: number;
  reports?: number;
  bugs?: number;
}

/** What a frame says has come or was decided; `other` where only the numbers change. */
export type StaffNews = 'withdraw' | 'verify' | 'report' | 'bug' | 'other';

export type StaffAction =
  | 'ban'
  | 'unban'
  | 'balance_add'
  | 'balance_sub'
  | 'premium_give'
  | 'premium_remove'
  | 'verify_give'
  | 'verify_remove'
  | 'verify_approve'
  | 'verify_reject'
  | 'withdraw_paid'
  | 'withdraw_reject'
  | 'report_resolve'
  | 'report_reject'
  | 'role';

declare module '#core/events' {
  interface Events {
    'admin:counts': StaffCounts;
  }
}

declare module '#core/types' {
  interface ServerFrames {
    admin: { kind: StaffNews; counts: StaffCounts };
  }
}

export interface StaffMember extends User {
  role: StaffRole;
  role_name: string;
}

export interface StaffTeam {
  /** Those that the reader may give, with their names. */
  roles: Partial<Record<StaffRole, string>>;
  staff: StaffMember[];
}

export interface ActionLogEntry {
  id: number;
  action: StaffAction;
  /** Nobody, when it was done at the console or by itself. */
  admin?: User;
  target?: User;
  details?: string;
  created_at: number;
}
