/** For whoever sends something that can't be kept. */
export const FULL = 'На сервере закончилось место. Попробуйте позже';

/** What SQLite says when it finds no room. */
const SQLITE_FULL = 13;

/** Whether something couldn't be kept because the disk is full, or the share of it that the service may use. */
export function isFull(error: unknown): boolean {
  const { code = '', errcode } = Object(error) as { code?: string; errcode?: number };
  return errcode === SQLITE_FULL || code === 'ENOSPC' || code === 'EDQUOT';
}
