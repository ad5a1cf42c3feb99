/** What a bot may take. */

/** For its script and everything that it makes. */
export const MEMORY = 64 << 20;
/** For the files of its project. */
export const QUOTA = 50 << 20;
