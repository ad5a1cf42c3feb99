import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { plural } from '../../www/app/core/format';
import { Sealing } from '../auth/sealing';
import type { Service } from '../base/service';
import { setting } from '../staff/settings';
import { Hosted } from './hosted';
import { limitsOf } from './limits';

/** All bots whose scripts run here. */
export class Hosting {
  private bots = new Map<number, Hosted>();
  private sealing?: Sealing;

  constructor(private service: Service) {
    const folder = join(service.folder, 'botprojects');
    mkdirSync(folder, { recursive: true });
    // What a process was writing when it ended.
    for (const name of readdirSync(folder)) if (name.includes('.')) rmSync(join(folder, name));
  }

  get enabled(): boolean {
    return setting(this.service, 'host_enabled');
  }

  /** Why nothing more can start now; nothing when it can. */
  refusal = (): string | undefined => {
    if (!this.enabled) return 'Хостинг ботов сейчас выключен администратором';
    const { max } = limitsOf(this.service);
    return this.running() < max ? undefined : `На сервере уже работает ${plural(max, 'бот', 'бота', 'ботов')}: больше нельзя`;
  };

  find(id: number): Hosted {
    let found = this.bots.get(id);
    if (!found) {
      this.sealing ??= new Sealing(this.service);
      this.bots.set(id, (found = new Hosted(this.service, this.sealing, this.refusal, id)));
    }
    return found;
  }

  /** How many have a process now. */
  running = (): number => [...this.bots.values()].filter(({ process }) => process).length;

  /** Ends all bots when hosting is switched off. Switched on, those that are to run start again. */
  keepTo(): void {
    if (!this.enabled) for (const hosted of this.bots.values()) hosted.rest();
    else for (const id of this.wanted()) this.find(id).wake();
  }

  wanted = (): number[] => this.service.db.values`SELECT bot_id FROM bot_projects WHERE wanted ORDER BY bot_id`;

  forget(id: number): void {
    this.bots.get(id)?.end();
    this.bots.delete(id);
  }

  end(): void {
    for (const hosted of this.bots.values()) hosted.end();
  }
}
