/** The answer when the disk is full. */
export const FULL = 'На сервере закончилось место. Попробуйте позже';

/** SQLite's code for a full disk. */
const SQLITE_FULL = 13;

/** Whether an error means that the disk is full, or the service's quota of it. */
export function isFull(error: unknown): boolean {
  const { code = '', errcode } = Object(error) as { code?: string; errcode?: number };
  return errcode === SQLITE_FULL || code === 'ENOSPC' || code === 'EDQUOT';
}
