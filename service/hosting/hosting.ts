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
import { FAREWELL, Hosted, type House } from './hosted';
import { limitsOf } from './limits';

/** Between one start and the next, in milliseconds: people come first. */
const BREATH = 200;

/** After so many milliseconds the next ones don't wait any more for one that hasn't begun. */
const LONGEST_START = 1000;

/** What a script that hung costs, in starts: it has kept a processor busy for seconds. */
const HANG = 4;

/** All bots whose scripts run here. */
export class Hosting implements House {
  private bots = new Map<number, Hosted>();
  ending = false;
  private sealing?: Sealing;
  /** A start needs a processor for a while: few at a time, and each owner's one after another. */
  private starting = new Turns<number | undefined>(1, 1000);
  private beginning = atMost(2);
  /** Of each owner: twenty starts one after another, and then one every three seconds. */
  private starts = new Allowance<number | undefined>(20, 1 / 3);

  constructor(private service: Service) {
    // Files that a process was still writing when it was killed.
    const coming = dirname(comingFor(join(service.folder, 'botprojects', '0'), ''));
    rmSync(coming, { recursive: true, force: true });
    mkdirSync(coming, { recursive: true });
  }

  get enabled(): boolean {
    return setting(this.service, 'host_enabled');
  }

  /** Why somebody's bots may not run, whatever room there is; nothing when they may. */
  private bar = ({ id }: UserRow): string | undefined => {
    if (this.ending) return 'Сервис перезапускается';
    if (!this.enabled) return 'Хостинг ботов выключен администратором';
    return isBanned(this.service.db, id) ? 'Бот или его владелец заблокирован' : undefined;
  };

  refusal = (bot: UserRow): string | undefined => this.bar(bot) ?? this.crowded(bot.owner_id);

  /** Finds a place. Where none is left, whoever has most of them gives one to those who have fewer. */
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
  wakeAll = (): Promise<void> => this.wake(this.service.db.values<number>`SELECT bot_id FROM bot_projects WHERE wanted ORDER BY bot_id`);

  async wake(bots: number[]): Promise<void> {
    const { db, signal } = this.service;
    for (const id of bots) {
      // Somebody may have stopped or deleted it meanwhile.
      if (!db.get('bot_projects', id)?.wanted || !this.find(id).wake()) continue;
      await pause(BREATH, undefined, { ref: false });
      if (signal.aborted) return;
    }
  }

  forget(id: number): void {
    this.bots.get(id)?.cut();
    this.bots.delete(id);
  }

  /** Ends all of them, since the service does. They hand over what they keep first. */
  async end(): Promise<void> {
    this.ending = true;
    const bots = [...this.bots.values()];
    for (const hosted of bots) hosted.end(FAREWELL);
    await Promise.all(bots.map(({ gone }) => gone));
  }
}
