const PREFIX = 'qx_';

/** Values that survive a restart, as JSON in local storage. A storage that refuses never reaches the caller. */
export const ls = {
  get<T>(key: string, fallback: T = null as T): T {
    try {
      const text = localStorage.getItem(PREFIX + key);
      return text === null ? fallback : (JSON.parse(text) as T);
    } catch {
      return fallback;
    }
  },

  /** A text, empty when there is none: another version may have left something else. */
  text(key: string): string {
    const value = ls.get<unknown>(key);
    return typeof value === 'string' ? value : '';
  },

  set(key: string, value: unknown): void {
    ls.keep(key, value);
  },

  /** The same for a value that may be too large: answers whether it is stored. */
  keep(key: string, value: unknown): boolean {
    try {
      localStorage.setItem(PREFIX + key, JSON.stringify(value));
      return true;
    } catch {
      return false;
    }
  },

  del(key: string): void {
    try {
      localStorage.removeItem(PREFIX + key);
    } catch {}
  },

  /** The keys that begin like this. */
  keys(start: string): string[] {
    try {
      const found = Object.keys(localStorage).filter((key) => key.startsWith(PREFIX + start));
      return found.map((key) => key.slice(PREFIX.length));
    } catch {
      return [];
    }
  },
};
