/** So much at once, and after that so much a second. Each key has its own: nobody takes what is somebody else's. */
export class Allowance<Key = string> {
  /** What is left for each key, the one that took something last at the end. */
  private taken = new Map<Key, { left: number; at: number }>();

  constructor(
    private atOnce: number,
    private aSecond: number,
  ) {}

  private left(key: Key, now: number): number {
    const before = this.taken.get(key);
    if (!before) return this.atOnce;
    // A clock that is set back takes nothing from anybody.
    const passed = Math.max(0, now - before.at) / 1000;
    return Math.min(this.atOnce, before.left + passed * this.aSecond);
  }

  /** Takes that much, even where it isn't there any more: then others have to wait longer. */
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

  /** In how many seconds that much is there; 0 when it is. */
  wait(key: Key, much = 1): number {
    return Math.max(0, (much - this.left(key, Date.now())) / this.aSecond);
  }
}
