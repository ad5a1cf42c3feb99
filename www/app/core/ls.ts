/** Local storage with JSON values. Nothing here throws, even where the browser forbids storage. */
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

    /** A text, empty when missing. Another version may have kept a value of another type. */
    text(key: string): string {
      const value = values.get<unknown>(key);
      return typeof value === 'string' ? value : '';
    },

    set(key: string, value: unknown): void {
      values.keep(key, value);
    },

    /** For large values: returns false when there is no room. */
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

    /** The keys that begin with `start`. */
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

/** Values without the prefix `qx_`: devices have them under these names. */
export const lsPlain = under('');
