/** While so many things wait, `begin` starts nothing new. */
const MANY = 50;

/** Runs so many things in a second. The others wait. */
export class Pace {
  private waiting: (() => void)[] = [];
  private held: (() => void)[] = [];
  private free: number;
  private timer?: NodeJS.Timeout;

  constructor(private most: number) {
    this.free = most;
  }

  take(run: () => void): void {
    this.waiting.push(run);
    this.next();
  }

  /** Starts something that will cause more requests, once few enough are waiting. */
  begin(run: () => void): void {
    this.held.push(run);
    this.go();
  }

  private go(): void {
    while (this.held.length && this.waiting.length < MANY) this.held.shift()?.();
  }

  private next(): void {
    while (this.free > 0 && this.waiting.length) {
      this.free--;
      this.waiting.shift()?.();
    }
    this.go();
    if (this.free < this.most)
      this.timer ??= setTimeout(() => {
        this.timer = undefined;
        this.free = Math.min(this.most, this.free + this.most / 10);
        this.next();
      }, 100);
  }
}
