import { inspect } from 'node:util';
import type { HostLogEntry, HostStatus } from '#common/records/studio';
import { asWork, byItself } from '../base/context';
import { reach } from '../base/outside';
import { Refusal, refuse } from '../base/refusal';
import type { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { callBot } from '../botapi';
import { doneFor, forgetBroken, noteBroken, noteDone } from '../botapi/done';
import { isTold, nextFor } from '../botapi/hears';
import type { UserRow } from '../people/tables';
import { aboutOf, Breaks, MOST_BREAKS } from './breaks';
import type { Ask, Kept, Limits, LogLine, Request } from './engine/talk';
import { limitsOf, MB } from './limits';
import { BotProcess, type Ending } from './process';
import { folderOf, Project } from './project';
import type { ProjectRow, StorageRow } from './tables';

const MOST_LINES = 300;

const LARGEST_ANSWER = 4 * MB;

/** For how many ms a script finishes what it has begun, before another version of it starts or the service ends. */
export const FAREWELL = 2000;
/** For how many ms a call waits for its turn when the bot does too much at once. */
const PATIENCE = 15_000;

/** What a bot shares with the others that run here. */
export interface House {
  /** The service ends: nothing starts any more. */
  ending: boolean;
  /** Why a bot can't start now; nothing when it can. */
  refusal: (bot: UserRow) => string | undefined;
  /** Counts a start, and refuses when they come too often. */
  countStart: (owner?: number) => void;
  /** Has the owner wait longer for the next start: their script kept a processor busy until it was ended. */
  countHang: (owner?: number) => void;
  /** Starts a process when its turn comes. */
  inLine: (owner: number | undefined, start: () => Promise<void>) => void;
}

/** A bot whose script runs here, or could. */
export class Hosted {
  status: HostStatus = 'stopped';
  readonly logs: HostLogEntry[] = [];
  updates = 0;
  requests = 0;
  process?: BotProcess;
  /** The last update that the present process was told. */
  private told = 0;
  /** The last process is over: it has handed on what the next one begins with. */
  gone = Promise.resolve();
  private breaks = new Breaks();
  private fetches: number[] = [];
  private again?: NodeJS.Timeout;
  /** A start whose turn hasn't come yet. */
  private coming?: { over: Promise<void>; end: () => void };
  private weighed = { at: 0, bytes: 0 };

  constructor(
    private service: Service,
    private sealing: Sealing,
    private house: House,
    readonly id: number,
  ) {
    const { error, wanted } = this.row;
    // A bot that was to be started again after its fault still waits for that.
    if (error && !wanted) this.status = 'error';
  }

  get bot(): UserRow {
    return this.service.db.get('users', this.id) as UserRow;
  }

  get row(): ProjectRow {
    const { db } = this.service;
    const made = { bot_id: this.id, entry: 'main.js', site: true, autorestart: true };
    return db.get('bot_projects', this.id) ?? asWork(() => db.add('bot_projects', made));
  }

  change = (changes: Partial<ProjectRow>): void => void this.service.db.change('bot_projects', this.row, changes);

  get folder(): string {
    return folderOf(this.service, this.id);
  }

  get project(): Project {
    return new Project(this.folder, limitsOf(this.service).quota_mb * MB);
  }

  /** Bytes on the disk, within the last half minute: to weigh thousands of files takes its time. */
  get disk(): number {
    if (this.weighed.at < Date.now() - 30_000) this.weighed = { at: Date.now(), bytes: this.project.usage() };
    return this.weighed.bytes;
  }

  get siteUrl(): string {
    return `${this.service.url}/b/${this.bot.username}/`;
  }

  get env(): Record<string, string> {
    const { env } = this.row;
    return env ? JSON.parse(this.sealing.open(env).toString()) : {};
  }

  setEnv(changes: Record<string, string | null>): void {
    const env = Object.entries({ ...this.env, ...changes }).filter(([, value]) => value !== null);
    this.change({ env: this.sealing.seal(Buffer.from(JSON.stringify(Object.fromEntries(env)))) });
  }

  get storage(): Record<string, string> {
    const rows = this.service.db.all<StorageRow>`SELECT * FROM bot_storage WHERE bot_id = ${this.id} ORDER BY key`;
    return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
  }

  /** Whether it has a place among those that run. One that broke and is about to start again keeps it. */
  get works(): boolean {
    return !!(this.process || this.again || this.coming);
  }

  /** The process, once the turn of a start has come; nothing when the bot doesn't run. */
  async atWork(): Promise<BotProcess | undefined> {
    while (this.coming) await this.coming.over;
    return this.process;
  }

  /** Runs the project from its first file, anew if it runs already. */
  start(): void {
    const { entry } = this.row;
    if (!this.project.has(entry)) refuse(400, `В проекте нет главного файла ${entry}`);
    this.house.countStart(this.bot.owner_id);
    const why = this.works ? undefined : this.house.refusal(this.bot);
    if (why) refuse(403, why);
    this.breaks = new Breaks();
    const { deployed_at = 0 } = this.row;
    if (this.project.entries().some(({ path, changed }) => changed > deployed_at && !path.startsWith('data/')))
      forgetBroken(this.service, this.id);
    this.change({ wanted: true, deployed_at: Date.now() });
    this.service.db.afterwards(() => this.launch());
  }

  stop(): void {
    this.change({ wanted: false });
    this.service.db.afterwards(() => {
      if (this.process) this.log([{ level: 'info', text: 'Бот остановлен' }]);
      this.end();
      this.stand('stopped');
    });
  }

  /** Starts a bot that is to run and doesn't, where there is room. Tells whether it did. */
  wake(): boolean {
    const may = this.status === 'stopped' && !!this.row.wanted && !this.house.refusal(this.bot);
    // A visitor of its site may have woken it, who waits and changes nothing.
    if (may) byItself(() => this.launch());
    return may;
  }

  /** Ends the process of a bot that is to run again later. */
  rest(why: string): void {
    if (this.works) this.log([{ level: 'warn', text: why }]);
    this.end();
    if (this.row.wanted) this.stand('stopped');
  }

  /**
   * Ends the process, which hands over what it keeps, and has so many ms to finish what it has begun. What the script isn't through
   * with by then, the next one hears.
   */
  end(patience = 0): void {
    clearTimeout(this.again);
    this.again = undefined;
    this.coming?.end();
    this.coming = undefined;
    const { process } = this;
    process?.leave(patience);
    this.process = undefined;
    if (process) this.gone = process.gone;
  }

  /** Ends the process at once. Nothing that it still says counts: the bot belongs to somebody else, or to nobody. */
  cut(): void {
    this.process?.close();
    this.end();
  }

  /** Ends the bot, and forgets its journal and figures. */
  clear(): void {
    this.cut();
    this.logs.length = 0;
    this.stand('stopped');
  }

  private stand(status: HostStatus, error = ''): void {
    this.status = status;
    this.change({ error: error || undefined });
    const { owner_id } = this.bot;
    if (owner_id) this.service.realtime.send([owner_id], 'bothost:status', { bot_id: this.id, status, error });
  }

  log(lines: HostLogEntry[]): void {
    const { owner_id } = this.bot;
    for (const line of lines) {
      const entry = { t: Date.now(), ...line };
      this.logs.push(entry);
      if (owner_id) this.service.realtime.send([owner_id], 'bothost:log', { bot_id: this.id, ...entry });
    }
    this.logs.splice(0, this.logs.length - MOST_LINES);
  }

  /** Starts the process, in its turn. A bot that runs already ends first. */
  launch(): void {
    if (this.house.ending) return;
    this.end(FAREWELL);
    this.stand('starting');
    let end = () => {};
    const over = new Promise<void>((done) => {
      end = done;
    });
    const mine = { over, end };
    this.coming = mine;
    this.house.inLine(this.bot.owner_id, async () => {
      await this.gone;
      if (this.coming === mine) await this.run();
    });
  }

  private run(): Promise<void> {
    const { service } = this;
    this.coming?.end();
    this.coming = undefined;
    this.updates = 0;
    this.requests = 0;
    this.told = 0;
    const { folder, env, storage, siteUrl } = this;
    const process: BotProcess = new BotProcess(
      { folder, entry: this.row.entry, env, storage, siteUrl, memory: limitsOf(service).mem_mb * MB, ...this.limits },
      this.bot.owner_id ?? 0,
      {
        started: () => {
          this.log([{ level: 'info', text: 'Бот запущен' }]);
          this.stand('running');
          this.hear();
        },
        log: (lines: LogLine[]) => this.log(lines),
        kept: (kept) => this.keep(kept),
        begun: () => {
          this.updates++;
          if (this.process === process) this.hear();
        },
        asked: (ask) => this.answer(ask, process),
        ended: (error, how) => this.broke(error, how),
      },
    );
    this.process = process;
    return process.ready;
  }

  private get limits(): Limits {
    const { quota_mb, cpu_pct } = limitsOf(this.service);
    return { quota: quota_mb * MB, share: cpu_pct };
  }

  /** The limits may be others now. A script gets its memory when it starts, and keeps that. */
  limit(): void {
    this.process?.limit(this.limits);
  }

  /** Keeps what the script has written, and with it how far that has come with its updates. */
  private keep({ changes, done, heard }: Kept): void {
    const { db } = this.service;
    db.transaction(() => {
      for (const [key, value] of Object.entries(changes)) {
        if (value === null) db.delete('bot_storage', this.id, key);
        else db.put('bot_storage', { bot_id: this.id, key, value });
      }
      for (const { update, ...one } of done) noteDone(this.service, this.id, update, one);
      for (const update of heard) isTold(this.service, this.id, update);
    });
  }

  private broke(error: string, { final, hung, at }: Ending): void {
    this.end();
    if (hung) this.house.countHang(this.bot.owner_id);
    this.log([{ level: 'error', text: error }]);
    this.stand('error', error);
    const passed = noteBroken(this.service, this.id, at, hung);
    if (passed)
      this.log([{ level: 'error', text: `На этом бот прерывается. Пока вы не исправите скрипт, он это пропускает: ${aboutOf(passed)}` }]);
    const pause = this.breaks.pause(at, !!passed);
    if (final || !this.row.autorestart) return this.change({ wanted: false });
    if (pause) {
      this.again = setTimeout(() => this.launch(), pause);
      return;
    }
    this.log([{ level: 'error', text: `Бот прервался ${MOST_BREAKS} раз за 10 минут. Исправьте ошибку и запустите его снова` }]);
    this.change({ wanted: false });
  }

  /** Tells the bot what has happened, as long as it keeps up. After a start of the service, the first one who writes wakes it. */
  hear(): void {
    const { process, service } = this;
    if (!process) return void this.wake();
    while (process.hasRoom) {
      const next = nextFor(service, this.id, this.told);
      if (!next) return;
      this.told = next.id;
      process.tell(next.body, doneFor(service, this.id, next.id));
    }
  }

  /** What its script asks for, with the rights of the bot. */
  private async answer(ask: Ask, process: BotProcess): Promise<unknown> {
    const { name, of } = ask;
    // Of an update that counts as unheard, the next process asks for the same.
    const note = (value: unknown) => {
      if (process.over) refuse(503, 'Бот остановлен');
      if (of) noteDone(this.service, this.id, of.update, { of: 'ask', name: of.name, was: { value } });
    };
    try {
      return await (ask.kind === 'fetch' ? this.fetch(name, ask.params) : this.call(name, ask.params, note));
    } catch (error) {
      if (error instanceof Refusal) throw error;
      // The words of a fault tell of the service's insides.
      this.service.print(`Bot ${this.id}, ${name}: ${inspect(error)}`);
      return refuse(500, 'Что-то сломалось. Попробуйте ещё раз');
    }
  }

  /** Calls a method as the bot, with files of the project where it names them by their paths. */
  call(method: string, params: Record<string, unknown>, note?: (result: unknown) => void): Promise<unknown> {
    const { owner_id } = this.bot;
    // The files of a call take their time to come. What a bot has begun for its last owner isn't done for the next one.
    const find = () => (this.bot.owner_id === owner_id ? this.bot : refuse(403, 'У бота другой владелец'));
    const findFile = (path: string) => this.project.at(this.project.file(path));
    return callBot(this.service, find, method, params, { find: findFile, patience: PATIENCE, note });
  }

  private async fetch(url: string, { method, headers, body }: Request): Promise<unknown> {
    const now = Date.now();
    const { fetch_min } = limitsOf(this.service);
    this.fetches = this.fetches.filter((at) => at > now - 60_000);
    if (this.fetches.length >= fetch_min) refuse(429, `Не больше ${fetch_min} запросов в интернет за минуту`);
    this.fetches.push(now);
    const { bytes, ...answer } = await reach(url, { method, headers, body, most: LARGEST_ANSWER, site: this.service.url });
    return { ...answer, body: bytes.toString() };
  }
}
