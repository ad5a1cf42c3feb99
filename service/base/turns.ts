import { refuse } from './refusal';

/** Slow work: each key may run so many at a time, and its further ones wait. Other keys aren't held up. */
export class Turns<Key = number> {
  private lines = new Map<Key, { free: number; waiting: (() => void)[] }>();

  constructor(
    private each: number,
    private mostWaiting: number,
  ) {}

  async run<T>(key: Key, work: () => Promise<T>): Promise<T> {
    const line = this.lines.get(key) ?? { free: this.each, waiting: [] };
    this.lines.set(key, line);
    if (line.free) line.free--;
    else if (line.waiting.length >= this.mostWaiting) refuse(429, 'Слишком много всего сразу. Дождитесь ответов и повторите');
    else await new Promise<void>((go) => line.waiting.push(go));
    try {
      return await work();
    } finally {
      const next = line.waiting.shift();
      if (next) next();
      else if (++line.free === this.each) this.lines.delete(key);
    }
  }
}
