/** Lets so many things a second happen, and the others when their turn comes. */
export class Pace {
  private waiting: (() => void)[] = [];
  private free: number;
  private timer?: NodeJS.Timeout;

  constructor(
    private most: number,
    private longest = 200,
  ) {
    this.free = most;
  }

  /** False when too much is waiting already. */
  take(run: () => void): boolean {
    if (this.waiting.length >= this.longest) return false;
    this.waiting.push(run);
    this.next();
    return true;
  }

  private next(): void {
    while (this.free > 0 && this.waiting.length) {
      this.free--;
      this.waiting.shift()?.();
    }
    if (this.free < this.most)
      this.timer ??= setTimeout(() => {
        this.timer = undefined;
        this.free = Math.min(this.most, this.free + this.most / 10);
        this.next();
      }, 100);
  }
}
