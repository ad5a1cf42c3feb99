import { inspect } from 'node:util';
import type { HostLogEntry, HostStatus } from '#common/records/studio';
import { asWork } from '../base/context';
import { reach } from '../base/outside';
import { Refusal, refuse } from '../base/refusal';
import type { Sealing } from '../base/sealing';
import type { Service } from '../base/service';
import { callBot } from '../botapi';
import { isTold, nextFor } from '../botapi/hears';
import type { UserRow } from '../people/tables';
import type { Ask, Limits, LogLine, Request } from './engine/talk';
import { limitsOf, MB } from './limits';
import { BotProcess } from './process';
import { folderOf, Project } from './project';
import type { ProjectRow, StorageRow } from './tables';

const MOST_LINES = 300;
/** A bot that breaks so often within this time stays where it is. */
const CRASHES = 5;
const WITHIN = 10 * 60_000;
const FIRST_PAUSE = 1000;

const LARGEST_ANSWER = 4 * MB;

/** What a bot shares with the others that run here. */
export interface House {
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
  private crashes: number[] = [];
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
    this.crashes = [];
    this.logs.length = 0;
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
    if (may) this.launch();
    return may;
  }

  /** Ends the process of a bot that is to run again later. */
  rest(why: string): void {
    if (this.works) this.log([{ level: 'warn', text: why }]);
    this.end();
    if (this.row.wanted) this.stand('stopped');
  }

  /** Ends the process, without a word. What it hasn't heard yet, the next one hears. */
  end(): void {
    clearTimeout(this.again);
    this.again = undefined;
    this.coming?.end();
    this.coming = undefined;
    this.process?.close();
    this.process = undefined;
  }

  /** Ends the bot, and forgets its journal and figures. */
  clear(): void {
    this.end();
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
    if (this.service.signal.aborted) return;
    this.end();
    this.stand('starting');
    let end = () => {};
    const over = new Promise<void>((done) => {
      end = done;
    });
    const mine = { over, end };
    this.coming = mine;
    this.house.inLine(this.bot.owner_id, async () => {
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
    this.process = new BotProcess(
      { folder, entry: this.row.entry, env, storage, siteUrl, memory: limitsOf(service).mem_mb * MB, ...this.limits },
      this.bot.owner_id ?? 0,
      {
        started: () => {
          this.log([{ level: 'info', text: 'Бот запущен' }]);
          this.stand('running');
          this.hear();
        },
        log: (lines: LogLine[]) => this.log(lines),
        kept: (changes) => this.keep(changes),
        heard: (update) => {
          this.updates++;
          isTold(service, this.id, update);
          this.hear();
        },
        asked: (ask) => this.answer(ask),
        ended: (error, how) => this.broke(error, how),
      },
    );
    return this.process.ready;
  }

  private get limits(): Limits {
    const { quota_mb, cpu_pct } = limitsOf(this.service);
    return { quota: quota_mb * MB, share: cpu_pct };
  }

  /** The limits may be others now. A script gets its memory when it starts, and keeps that. */
  limit(): void {
    this.process?.limit(this.limits);
  }

  private keep(changes: Record<string, string | null>): void {
    const { db } = this.service;
    db.transaction(() => {
      for (const [key, value] of Object.entries(changes)) {
        if (value === null) db.delete('bot_storage', this.id, key);
        else db.put('bot_storage', { bot_id: this.id, key, value });
      }
    });
  }

  private broke(error: string, { final, hung }: { final: boolean; hung: boolean }): void {
    this.end();
    if (hung) this.house.countHang(this.bot.owner_id);
    this.log([{ level: 'error', text: error }]);
    this.stand('error', error);
    const now = Date.now();
    this.crashes = [...this.crashes.filter((at) => at > now - WITHIN), now];
    if (final || !this.row.autorestart) return this.change({ wanted: false });
    if (this.crashes.length >= CRASHES) {
      this.log([{ level: 'error', text: `Бот прервался ${CRASHES} раз за 10 минут. Исправьте ошибку и запустите его снова` }]);
      return this.change({ wanted: false });
    }
    this.again = setTimeout(() => this.launch(), FIRST_PAUSE * 2 ** (this.crashes.length - 1));
  }

  /** Tells the bot what has happened, as long as it keeps up. After a start of the service, the first one who writes wakes it. */
  hear(): void {
    const { process, service } = this;
    if (!process) return void this.wake();
    while (process.hasRoom) {
      const next = nextFor(service, this.id, this.told);
      if (!next) return;
      this.told = next.id;
      process.tell(next.body);
    }
  }

  /** What its script asks for, with the rights of the bot. */
  private async answer(ask: Ask): Promise<unknown> {
    const { name } = ask;
    try {
      return await (ask.kind === 'fetch' ? this.fetch(name, ask.params) : this.call(name, ask.params));
    } catch (error) {
      if (error instanceof Refusal) throw error;
      // The words of a fault tell of the service's insides.
      this.service.print(`Bot ${this.id}, ${name}: ${inspect(error)}`);
      return refuse(500, 'Что-то сломалось. Попробуйте ещё раз');
    }
  }

  /** Calls a method as the bot, with files of the project where it names them by their paths. */
  call(method: string, params: Record<string, unknown>): Promise<unknown> {
    const { owner_id } = this.bot;
    // The files of a call take their time to come. What a bot has begun for its last owner isn't done for the next one.
    const find = () => (this.bot.owner_id === owner_id ? this.bot : refuse(403, 'У бота другой владелец'));
    return callBot(this.service, find, method, params, (path) => this.project.at(this.project.file(path)));
  }

  private async fetch(url: string, { method, headers, body }: Request): Promise<unknown> {
    const now = Date.now();
    const { fetch_min } = limitsOf(this.service);
    this.fetches = this.fetches.filter((at) => at > now - 60_000);
    if (this.fetches.length >= fetch_min) refuse(429, `Не больше ${fetch_min} запросов в интернет за минуту`);
    this.fetches.push(now);
    const { bytes, ...answer } = await reach(url, { method, headers, body, most: LARGEST_ANSWER });
    return { ...answer, body: bytes.toString() };
  }
}
