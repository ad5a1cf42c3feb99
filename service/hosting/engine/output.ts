import { explained } from './hints';
import { clip } from './said';
import type { LogLine } from './talk';

/** The most lines in a second. Further ones are dropped. */
const LINES_A_SECOND = 50;

/** Sends the lines that a script prints, some at a time. Of too many, only the number is kept. */
export class Output {
  private lines: LogLine[] = [];
  private left = LINES_A_SECOND;
  private skipped = 0;
  private timer?: NodeJS.Timeout;
  private second = setInterval(() => this.refill(), 1000);

  constructor(private send: (lines: LogLine[]) => void) {}

  add(level: LogLine['level'], text: string): void {
    if (!this.left) return void this.skipped++;
    this.left--;
    this.lines.push({ level, text: clip(level === 'error' ? explained(text) : text), t: Date.now() });
    this.timer ??= setTimeout(() => this.flush(), 50);
  }

  private refill(): void {
    this.left = LINES_A_SECOND;
    if (!this.skipped) return;
    const text = `Слишком много строк за секунду: пропущено ${this.skipped}`;
    this.skipped = 0;
    this.add('warn', text);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.lines.length) this.send(this.lines.splice(0));
  }

  end(): void {
    clearInterval(this.second);
    this.flush();
  }
}
