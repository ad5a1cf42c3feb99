import { randomBytes } from 'node:crypto';

/** A random text that nobody can guess. */
export const secret = (bytes = 32): string => randomBytes(bytes).toString('base64url');
