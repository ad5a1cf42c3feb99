/** Set while the application is locked, or in the background with a code: notices then name nobody. */
export const seal = { on: false };
