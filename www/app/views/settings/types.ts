import type {} from '#core/events';

/** What waits for the people who look after the service. */
export interface StaffCounts {
  withdrawals?: number;
  verifications?: number;
  reports?: number;
  bugs?: number;
}

declare module '#core/events' {
  interface Events {
    'admin:counts': StaffCounts;
    /** A newer release than the installed one is known. */
    'update:available': undefined;
  }
}
