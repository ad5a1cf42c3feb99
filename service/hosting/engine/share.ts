/** How many ms a script can run at full speed before its share applies. */
const BURST = 3000;

/** Limits the processor time of a script: after much work, the next job waits. */
export class Share {
  private credit = BURST;
  private at = performance.now();
  private waiting: (() => void)[] = [];
  private timer?: NodeJS.Timeout;

  constructor(
    private percent: number,
    private worked: () => number,
  ) {}

  /** Changes the share, also for jobs that are waiting. */
  change(percent: number): void {
    this.percent = percent;
    clearTimeout(this.timer);
    this.next();
  }

  /** Runs a job at once or when the share allows it. */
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
