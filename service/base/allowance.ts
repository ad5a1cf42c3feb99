/** Allows each key an amount at once, and then so much per second. */
export class Allowance<Key = string> {
  /** What each key has left since when. The key that took something last stands at the end. */
  private taken = new Map<Key, { left: number; at: number }>();

  constructor(
    private atOnce: number,
    private aSecond: number,
  ) {}

  private left(key: Key, now: number): number {
    const before = this.taken.get(key);
    if (!before) return this.atOnce;
    // When the clock is set back, nobody loses anything.
    const passed = Math.max(0, now - before.at) / 1000;
    return Math.min(this.atOnce, before.left + passed * this.aSecond);
  }

  /** Takes the amount, even more than is left: the key then waits longer. */
  take(key: Key, much = 1): void {
    const now = Date.now();
    const left = this.left(key, now) - much;
    this.taken.delete(key);
    this.taken.set(key, { left, at: now });
    for (const [old, { at }] of this.taken) {
      if (at > now - (this.atOnce / this.aSecond) * 2000) break;
      if (this.left(old, now) === this.atOnce) this.taken.delete(old);
      else break;
    }
  }

  /** Seconds until the amount is available, 0 when it is. */
  wait(key: Key, much = 1): number {
    return Math.max(0, (much - this.left(key, Date.now())) / this.aSecond);
  }
}
