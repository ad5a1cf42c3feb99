/** Requests of one person are answered for so many ms in a row. */
const SPELL = 10;

/** Shares the service's time: when somebody's requests have taken longer than `SPELL`, the rest wait until others had a turn. */
export class Spells<Key = number> {
  private lines = new Map<Key, { spent: number; waiting: (() => void)[] }>();

  /** Runs the work at once, or when its turn comes, and returns its result. */
  run<T>(key: Key, work: () => T | Promise<T>): Promise<T> {
    const line = this.lines.get(key) ?? this.begin(key);
    return new Promise<T>((done, fail) => {
      const go = () => {
        const began = performance.now();
        try {
          done(work());
        } catch (error) {
          fail(error);
        }
        line.spent += performance.now() - began;
      };
      if (line.waiting.length || line.spent > SPELL) line.waiting.push(go);
      else go();
    });
  }

  private begin(key: Key) {
    const line = { spent: 0, waiting: [] as (() => void)[] };
    const next = () => {
      if (!line.waiting.length) return void this.lines.delete(key);
      line.spent = 0;
      while (line.waiting.length && line.spent <= SPELL) line.waiting.shift()?.();
      setImmediate(next);
    };
    this.lines.set(key, line);
    setImmediate(next);
    return line;
  }
}
