import { mkdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { atMost } from '#common/atmost';
import { plural } from '#common/format';
import { isBanned } from '../auth/sessions';
import { Allowance } from '../base/allowance';
import { refuse } from '../base/refusal';
import { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import { setting } from '../duty/settings';
import type { UserRow } from '../people/tables';
import { comingFor } from './disk';
import { FAREWELL, Hosted, type Neighbours } from './hosted';
import { limitsOf } from './limits';

/** The pause between two automatic starts in ms, so that requests of people come first. */
const BREATH = 200;

/** Other starts wait for one at most so many ms. */
const LONGEST_START = 1000;

/** A script that hung counts as so many starts. */
const HANG = 4;

/** All bots whose scripts run here. */
export class Hosting implements Neighbours {
  private bots = new Map<number, Hosted>();
  ending = false;
  private sealing?: Sealing;
  /** Starting a process needs much processor time, so each owner's bots start one after another. */
  private starting = new Turns<number | undefined>(1, 1000);
  private beginning = atMost(2);
  /** Starts of each owner: twenty at once, then one every three seconds. */
  private starts = new Allowance<number | undefined>(20, 1 / 3);

  constructor(private service: Service) {
    // Files that a killed process hadn't finished writing.
    const coming = dirname(comingFor(join(service.folder, 'botprojects', '0'), ''));
    rmSync(coming, { recursive: true, force: true });
    mkdirSync(coming, { recursive: true });
  }

  get enabled(): boolean {
    return setting(this.service, 'host_enabled');
  }

  /** Why a bot isn't allowed to run. Undefined if it is. */
  private bar = ({ id }: UserRow): string | undefined => {
    if (this.ending) return 'Сервис перезапускается';
    if (!this.enabled) return 'Хостинг ботов выключен администратором';
    return isBanned(this.service.db, id) ? 'Бот или его владелец заблокирован' : undefined;
  };

  refusal = (bot: UserRow): string | undefined => this.bar(bot) ?? this.crowded(bot.owner_id);

  /**
   * Makes room for a bot of this owner: if all places are taken, the owner with the most running bots loses one. Returns why that
   * isn't possible.
   */
  private crowded(owner?: number): string | undefined {
    const { max } = limitsOf(this.service);
    const atWork = [...this.bots.values()].filter(({ works }) => works);
    if (atWork.length < max) return undefined;
    const of = new Map<number | undefined, Hosted[]>();
    for (const hosted of atWork) of.set(hosted.bot.owner_id, [...(of.get(hosted.bot.owner_id) ?? []), hosted]);
    const most = [...of.values()].reduce((one, other) => (other.length > one.length ? other : one));
    if (most.length <= (of.get(owner)?.length ?? 0) + 1)
      return `На сервере уже работает ${plural(max, 'бот', 'бота', 'ботов')}. Остановите одного из своих или попробуйте позже`;
    most.at(-1)?.rest('На сервере не осталось места, а у вас работает больше всех ботов. Этот запустится, когда место освободится');
    return undefined;
  }

  inLine(owner: number | undefined, start: () => Promise<void>): void {
    const rest = (ms: number) => pause(ms, undefined, { ref: false });
    const patient = () => Promise.all([rest(BREATH), Promise.race([start(), rest(LONGEST_START)])]);
    this.starting.run(owner, () => this.beginning(patient)).catch((error) => this.service.print(`A bot can't start: ${error.stack}`));
  }

  countStart(owner?: number): void {
    const wait = Math.ceil(this.starts.wait(owner));
    if (wait) refuse(429, `Слишком много запусков подряд. Следующий — через ${plural(wait, 'секунду', 'секунды', 'секунд')}`);
    this.starts.take(owner);
  }

  countHang = (owner?: number): void => this.starts.take(owner, HANG);

  find(id: number): Hosted {
    let found = this.bots.get(id);
    if (!found) {
      this.sealing ??= new Sealing(this.service);
      this.bots.set(id, (found = new Hosted(this.service, this.sealing, this, id)));
    }
    return found;
  }

  /** The number of running processes. */
  running = (): number => [...this.bots.values()].filter(({ process }) => process).length;

  /** Applies changed limits and bans: stops bots that may not run, and starts others that should. */
  keepTo(): void {
    for (const hosted of this.bots.values()) {
      const barred = this.bar(hosted.bot);
      if (barred) hosted.rest(barred);
      else hosted.limit();
    }
    if (this.enabled) void this.wakeAll();
  }

  /** Starts all bots that should run, one after another. */
  wakeAll = (): Promise<void> => this.wake(this.service.db.values<number>`SELECT bot_id FROM bot_projects WHERE wanted ORDER BY bot_id`);

  async wake(bots: number[]): Promise<void> {
    const { db, signal } = this.service;
    for (const id of bots) {
      // The bot may have been stopped or deleted meanwhile.
      if (!db.get('bot_projects', id)?.wanted || !this.find(id).wake()) continue;
      await pause(BREATH, undefined, { ref: false });
      if (signal.aborted) return;
    }
  }

  forget(id: number): void {
    this.bots.get(id)?.cut();
    this.bots.delete(id);
  }

  /** Ends all bots, after they have sent their storage. */
  async end(): Promise<void> {
    this.ending = true;
    const bots = [...this.bots.values()];
    for (const hosted of bots) hosted.end(FAREWELL);
    await Promise.all(bots.map(({ gone }) => gone));
  }
}
