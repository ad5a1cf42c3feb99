/** With so many things waiting, nobody begins what causes more of them. */
const MANY = 50;

/** Lets so many things a second happen, and the others when their turn comes. */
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

  /** Begins something once not too much is waiting. */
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
