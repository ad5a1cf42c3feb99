/** Values that survive a restart, as JSON in local storage. A storage that refuses never reaches the caller. */
const under = (prefix: string) => {
  const values = {
    get<T>(key: string, fallback: T = null as T): T {
      try {
        const text = localStorage.getItem(prefix + key);
        return text === null ? fallback : (JSON.parse(text) as T);
      } catch {
        return fallback;
      }
    },

    /** A text, empty when there is none: another version may have left something else. */
    text(key: string): string {
      const value = values.get<unknown>(key);
      return typeof value === 'string' ? value : '';
    },

    set(key: string, value: unknown): void {
      values.keep(key, value);
    },

    /** The same for a value that may be too large: answers whether it is stored. */
    keep(key: string, value: unknown): boolean {
      try {
        localStorage.setItem(prefix + key, JSON.stringify(value));
        return true;
      } catch {
        return false;
      }
    },

    del(key: string): void {
      try {
        localStorage.removeItem(prefix + key);
      } catch {}
    },

    /** The keys that begin like this. */
    keys(start: string): string[] {
      try {
        const found = Object.keys(localStorage).filter((key) => key.startsWith(prefix + start));
        return found.map((key) => key.slice(prefix.length));
      } catch {
        return [];
      }
    },
  };
  return values;
};

export const ls = under('qx_');

/** For the few values whose names begin otherwise: they are as old as what people have on their devices. */
export const lsPlain = under('');
