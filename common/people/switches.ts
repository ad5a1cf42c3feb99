/** Switches of the account. A new one needs its name here and an `accountToggle` on a page. */
export const SWITCHES = [
  /** Only friends see the profile's counts and posts. */
  'closed',
  'hide_birth_year',
] as const;
