/** Switches of the account, which all its devices share: a name here, and `accountToggle` with it on a page, is all that a new one needs. */
export const SWITCHES = [
  /** Strangers see neither counts nor posts. */
  'closed',
  'hide_birth_year',
] as const;
