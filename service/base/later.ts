import { inspect } from 'node:util';
import { byItself } from './context';

/** Short waits that end with the service. For longer ones there are `Timers`. */
export class Later {
  private timers = new Set<NodeJS.Timeout>();
  private ended = false;

  constructor(private print: (text: string) => void) {}

  after(ms: number, run: () => void): void {
    if (this.ended) return;
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      try {
        byItself(run);
      } catch (error) {
        this.print(`Later: ${inspect(error)}`);
      }
    }, ms);
    this.timers.add(timer);
  }

  end(): void {
    this.ended = true;
    for (const timer of this.timers) clearTimeout(timer);
  }
}
