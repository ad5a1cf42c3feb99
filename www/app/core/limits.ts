/** How many of something people can have, without the subscription and with it. The service holds them to the same. */
const LIMITS = { pinned: [5, 10], folders: [3, 20], reactions: [1, 3] } as const;

export type Limited = keyof typeof LIMITS;

export const mostOf = (what: Limited, premium?: boolean): number => LIMITS[what][premium ? 1 : 0];
