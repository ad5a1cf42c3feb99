import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { plural } from '../../www/app/core/format';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { setting } from '../duty/settings';
import type { UserRow } from '../people/tables';
import { Hosted } from './hosted';
import { limitsOf } from './limits';

/** Between one start and the next: people come first. */
const BREATH = 300;

/** All bots whose scripts run here. */
export class Hosting {
  private bots = new Map<number, Hosted>();
  private sealing?: Sealing;

  constructor(private service: Service) {
    const folder = join(service.folder, 'botprojects');
    mkdirSync(folder, { recursive: true });
    // Files that a process was still writing when it was killed.
    for (const name of readdirSync(folder)) if (name.includes('.')) rmSync(join(folder, name));
  }

  get enabled(): boolean {
    return setting(this.service, 'host_enabled');
  }

  /** Why somebody's bots may not run, whatever room there is; nothing when they may. */
  private bar = ({ owner_id }: UserRow): string | undefined => {
    if (!this.enabled) return 'Хостинг ботов выключен администратором';
    return this.service.db.get('account_bans', owner_id) && 'Владелец бота заблокирован';
  };

  /** Why a bot can't start now; nothing when it can. */
  private refusal = (bot: UserRow): string | undefined => {
    const barred = this.bar(bot);
    if (barred) return barred;
    const { max } = limitsOf(this.service);
    const taken = [...this.bots.values()].filter(({ works }) => works).length;
    return taken < max ? undefined : `На сервере уже работает ${plural(max, 'бот', 'бота', 'ботов')}: больше нельзя`;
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

  /** Does what the staff has decided. The bots that may not run any more end; else those that are to run start, as far as there is room. */
  keepTo(): void {
    for (const hosted of this.bots.values()) {
      const barred = this.bar(hosted.bot);
      if (barred) hosted.rest(barred);
      else hosted.limit();
    }
    if (this.enabled) void this.wakeAll();
  }

  /** Starts all that are to run and don't, one after another. */
  async wakeAll(): Promise<void> {
    const { db, signal } = this.service;
    for (const id of db.values<number>`SELECT bot_id FROM bot_projects WHERE wanted ORDER BY bot_id`) {
      // Somebody may have stopped or deleted it meanwhile.
      if (!db.get('bot_projects', id)?.wanted || !this.find(id).wake()) continue;
      await pause(BREATH, undefined, { ref: false });
      if (signal.aborted) return;
    }
  }

  forget(id: number): void {
    this.bots.get(id)?.end();
    this.bots.delete(id);
  }

  end(): void {
    for (const hosted of this.bots.values()) hosted.end();
  }
}
