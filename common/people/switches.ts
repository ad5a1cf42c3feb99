/** Switches of the account. */
export const SWITCHES = [
  /** Only friends see the profile's counts and posts. */
  'closed',
  'hide_birth_year',
] as const;

export type AccountSwitch = (typeof SWITCHES)[number];
