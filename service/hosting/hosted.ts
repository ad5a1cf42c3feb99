import { inspect } from 'node:util';
import type { HostLogEntry, HostStatus } from '#common/records/studio';
import { asWork, byItself } from '../base/context';
import { reach } from '../base/outside';
import { Refusal, refuse } from '../base/refusal';
import type { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { callBot } from '../botapi';
import { doneFor, forgetBroken, noteBroken, noteDone } from '../botapi/done';
import { isTold, nextFor } from '../botapi/queue';
import type { UserRow } from '../people/tables';
import { aboutOf, Breaks, MOST_BREAKS } from './breaks';
import type { Ask, Kept, Limits, LogLine, Request } from './engine/talk';
import { limitsOf, MB } from './limits';
import { BotProcess, type Ending } from './process';
import { folderOf, Project } from './project';
import type { ProjectRow, StorageRow } from './tables';

const MOST_LINES = 300;

const LARGEST_ANSWER = 4 * MB;

/** How many ms a script has to finish its work before it is replaced or the service ends. */
export const FAREWELL = 2000;
/** Calls beyond a bot's limit wait for so many ms before they are refused. */
const PATIENCE = 15_000;

/** What a bot needs from `Hosting`, which all bots share. */
export interface Neighbours {
  /** The service is ending, so nothing starts any more. */
  ending: boolean;
  /** Why a bot can't start now. Undefined if it can. */
  refusal: (bot: UserRow) => string | undefined;
  /** Counts a start. Refuses if the owner starts bots too often. */
  countStart: (owner?: number) => void;
  /** Counts a script that had to be killed, which makes the owner wait longer for the next start. */
  countHang: (owner?: number) => void;
  /** Runs `start` when it is the owner's turn. */
  inLine: (owner: number | undefined, start: () => Promise<void>) => void;
}

/** A bot with a project here, whether it runs or not. */
export class Hosted {
  status: HostStatus = 'stopped';
  readonly logs: HostLogEntry[] = [];
  updates = 0;
  requests = 0;
  process?: BotProcess;
  /** The id of the last update that the current process got. */
  private delivered = 0;
  /** Resolves when the process before has ended and its storage is saved. */
  gone = Promise.resolve();
  private breaks = new Breaks();
  private fetches: number[] = [];
  private again?: NodeJS.Timeout;
  /** A start that waits for its turn. */
  private coming?: { over: Promise<void>; end: () => void };
  private weighed = { at: 0, bytes: 0 };

  constructor(
    private service: Service,
    private sealing: Sealing,
    private neighbours: Neighbours,
    readonly id: number,
  ) {
    const { error, wanted } = this.row;
    // A bot that waits for a restart after an error continues to wait.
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

  /** The project's size in bytes. It is measured at most every 30 s, since there may be thousands of files. */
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

  /** Whether it counts among the running bots. It still does while it waits for a start or restart. */
  get works(): boolean {
    return !!(this.process || this.again || this.coming);
  }

  /** The process, after a start that is under way. Undefined if the bot doesn't run. */
  async atWork(): Promise<BotProcess | undefined> {
    while (this.coming) await this.coming.over;
    return this.process;
  }

  /** Starts or restarts the bot at its owner's wish. */
  start(): void {
    const { entry } = this.row;
    if (!this.project.has(entry)) refuse(400, `В проекте нет главного файла ${entry}`);
    this.neighbours.countStart(this.bot.owner_id);
    const why = this.works ? undefined : this.neighbours.refusal(this.bot);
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

  /** Starts a bot that should run, if there is room. Returns whether it did. */
  wake(): boolean {
    const may = this.status === 'stopped' && !!this.row.wanted && !this.neighbours.refusal(this.bot);
    // `byItself`, since a visitor of the bot's site may have caused it in a waiting step.
    if (may) byItself(() => this.launch());
    return may;
  }

  /** Ends the process for now. The bot starts again later. */
  rest(why: string): void {
    if (this.works) this.log([{ level: 'warn', text: why }]);
    this.end();
    if (this.row.wanted) this.stand('stopped');
  }

  /**
   * Ends the process after at most `patience` ms. It sends its storage first. The next process gets the updates that aren't
   * finished.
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

  /** Ends the process at once and ignores its last messages, as when the bot has a new owner. */
  cut(): void {
    this.process?.close();
    this.end();
  }

  /** Ends the bot, and clears its log and figures. */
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

  /** Starts a process when it is its turn. An earlier one ends first. */
  launch(): void {
    if (this.neighbours.ending) return;
    this.end(FAREWELL);
    this.stand('starting');
    let end = () => {};
    const over = new Promise<void>((done) => {
      end = done;
    });
    const mine = { over, end };
    this.coming = mine;
    this.neighbours.inLine(this.bot.owner_id, async () => {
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
    this.delivered = 0;
    const { folder, env, storage, siteUrl } = this;
    const process: BotProcess = new BotProcess(
      { folder, entry: this.row.entry, env, storage, siteUrl, memory: limitsOf(service).mem_mb * MB, ...this.limits },
      this.bot.owner_id ?? 0,
      {
        started: () => {
          this.log([{ level: 'info', text: 'Бот запущен' }]);
          this.stand('running');
          this.deliver();
        },
        log: (lines: LogLine[]) => this.log(lines),
        kept: (kept) => this.keep(kept),
        begun: () => {
          this.updates++;
          if (this.process === process) this.deliver();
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

  /** Applies changed limits to the running process. That of the memory only changes with the next start. */
  limit(): void {
    this.process?.limit(this.limits);
  }

  /** Saves changes of the storage together with the state of the updates that caused them. */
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
    if (hung) this.neighbours.countHang(this.bot.owner_id);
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

  /** Passes waiting updates to the process while it has room. A bot that doesn't run yet is started. */
  deliver(): void {
    const { process, service } = this;
    if (!process) return void this.wake();
    while (process.hasRoom) {
      const next = nextFor(service, this.id, this.delivered);
      if (!next) return;
      this.delivered = next.id;
      process.handOver(next.body, doneFor(service, this.id, next.id));
    }
  }

  /** Answers a request of the script, with the rights of the bot. */
  private async answer(ask: Ask, process: BotProcess): Promise<unknown> {
    const { name, of } = ask;
    // If this process is over, its updates are repeated by the next one, which sends the request again.
    const note = (value: unknown) => {
      if (process.over) refuse(503, 'Бот остановлен');
      if (of) noteDone(this.service, this.id, of.update, { of: 'ask', name: of.name, was: { value } });
    };
    try {
      return await (ask.kind === 'fetch' ? this.fetch(name, ask.params) : this.call(name, ask.params, note));
    } catch (error) {
      if (error instanceof Refusal) throw error;
      // The error may contain details of the service.
      this.service.print(`Bot ${this.id}, ${name}: ${inspect(error)}`);
      return refuse(500, 'Что-то сломалось. Попробуйте ещё раз');
    }
  }

  /** Calls a method of the bot API. Parameters may name files of the project. */
  call(method: string, params: Record<string, unknown>, note?: (result: unknown) => void): Promise<unknown> {
    const { owner_id } = this.bot;
    // Checked again after the files were read: the bot may have a new owner by then.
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
