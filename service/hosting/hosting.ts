import { Sealing } from '../auth/sealing';
import type { Service } from '../base/service';
import { Hosted } from './hosted';
import { limitsOf } from './limits';

/** All bots whose scripts run here. */
export class Hosting {
  private bots = new Map<number, Hosted>();
  private sealing?: Sealing;

  constructor(private service: Service) {}

  get enabled(): boolean {
    return limitsOf(this.service).enabled;
  }

  find(id: number): Hosted {
    let found = this.bots.get(id);
    if (!found) {
      this.sealing ??= new Sealing(this.service);
      this.bots.set(id, (found = new Hosted(this.service, this.sealing, id)));
    }
    return found;
  }

  /** How many have a process now. */
  running = (): number => [...this.bots.values()].filter(({ process }) => process).length;

  forget(id: number): void {
    this.bots.get(id)?.end();
    this.bots.delete(id);
  }

  end(): void {
    for (const hosted of this.bots.values()) hosted.end();
  }
}
