/** For how many milliseconds a script may compute at full speed before it has to keep to its share. */
const BURST = 3000;

/** Keeps a script to its share of the processor: whoever has computed much waits before the next thing. */
export class Share {
  private credit = BURST;
  private at = performance.now();
  private waiting: (() => void)[] = [];
  private timer?: NodeJS.Timeout;

  constructor(
    private percent: number,
    private worked: () => number,
  ) {}

  /** Whoever waits already waits no longer than the new share asks for. */
  change(percent: number): void {
    this.percent = percent;
    clearTimeout(this.timer);
    this.next();
  }

  /** Runs something at once, or when its time has come. */
  run(job: () => void): void {
    this.waiting.push(job);
    if (!this.timer) this.next();
  }

  private next(): void {
    this.timer = undefined;
    for (;;) {
      const now = performance.now();
      this.credit = Math.min(BURST, this.credit + ((now - this.at) * this.percent) / 100);
      this.at = now;
      if (!this.waiting.length) return;
      if (this.credit < 0) {
        this.timer = setTimeout(() => this.next(), (-this.credit * 100) / this.percent);
        return;
      }
      const before = this.worked();
      this.waiting.shift()?.();
      this.credit -= this.worked() - before;
    }
  }
}
