import { randomUUID } from 'node:crypto';
import { Socket } from 'node:net';
import surroundings from '../inside/main.ts?program';
import { tidyPath } from '../paths';
import { Files } from './files';
import { explained, importsHint } from './hints';
import { Keeper } from './keeper';
import { hearLines, sayLine } from './lines';
import { type Machine, startMachine, worked } from './machine';
import { Output } from './output';
import { Pace } from './pace';
import { LONGEST_SAID, saidBy } from './said';
import { Share } from './share';
import type { Answer, Ask, Call, FromBot, FromScript, Limits, Reply, Start, ToBot, ToScript } from './talk';
import type { Task } from './task';
import { Tasks } from './tasks';
import { worded } from './words';

/**
 * The process of one bot. Its script lives in a machine of its own and says what it wants through one door; behind that
 * door is this. What concerns anybody else is for the service to decide.
 */

/** For how many milliseconds a script may compute in one go. */
const TURN = 1000;
const MOST_TIMERS = 1000;
const WEIGHED = 4000;
const LONGEST_WAIT = 2 ** 31 - 1;
/** How many questions a second go to the service; others wait for their turn. */
const ASKS_A_SECOND = 30;

/** So long (ms) the first file of a script may wait for something before all of its handlers are there. */
const LONGEST_FIRST = 10_000;

/** How many bytes may be on their way to the service before the script has to wait. */
const MOST_WAITING = 4 * LONGEST_SAID;
/** Questions that an update may have at once, and the script besides. */
const MOST_ASKS = 200;
const AT_ONCE = 'Слишком много запросов сразу: дождитесь ответов, с await';

/** The line to the service. */
const line = new Socket({ fd: 3, readable: true, writable: true });

/** Every message to the service is made anew of the fields that it may have: scripts have a hand in them. */
const send = (message: FromBot, done?: () => void): void => sayLine(line, saidBy(message) ?? {}, done);

const output = new Output((lines) => send({ t: 'log', lines }));
const asks = new Pace(ASKS_A_SECOND);
const timers = new Map<number, NodeJS.Timeout>();

class Desk {
  private machine?: Machine;
  private begun = false;
  private failed = false;
  private keeper: Keeper;
  private files: Files;
  private share: Share;
  private tasks: Tasks;
  private leaving = false;
  /** Updates that came before the script listened to any like them. Nothing once its first file has run. */
  private early?: (() => void)[] = [];
  private weighed = { at: Number.NEGATIVE_INFINITY, bytes: 0 };

  constructor(private project: Start) {
    this.files = new Files(project);
    this.share = new Share(project.share, worked);
    this.keeper = new Keeper(project.storage, (kept) => send({ t: 'kept', ...kept }));
    this.tasks = new Tasks(
      (id) => send({ t: 'at', id }),
      (update) => {
        this.keeper.through(update);
        this.keeper.handOn();
      },
    );
  }

  async begin(): Promise<void> {
    this.machine = await startMachine(surroundings, (text) => this.answer(text), { memory: this.project.memory, turn: TURN });
    const { entry, env, siteUrl, storage } = this.project;
    const wrong = this.machine.tell(JSON.stringify({ t: 'start', entry, env, siteUrl, storage } satisfies ToScript));
    if (wrong) return this.fail(wrong);
    // The first file has thrown.
    if (this.failed) return;
    this.keeper.handOn();
    this.begun = true;
    // Some first files never end.
    setTimeout(() => this.goOn(), LONGEST_FIRST);
    output.flush();
    send({ t: 'started' });
  }

  /** The process can't go on. What breaks at once would break again. */
  fail(error: string): void {
    this.failed = true;
    this.keeper.end();
    output.end();
    send({ t: 'failed', error: explained(error), final: !this.begun }, () => process.exit(1));
  }

  /** What a script gets for what it says: at once, as JSON text. */
  private answer(text: string): string {
    let reply: Reply;
    try {
      reply = { result: this.take(JSON.parse(text), text.length) };
    } catch (error) {
      // The words of the system tell where things lie on the machine.
      const own = error instanceof Error && !('code' in error);
      reply = { error: own ? error.message : 'С этим файлом так нельзя' };
    }
    return JSON.stringify(reply);
  }

  private path(path: unknown): string {
    const found = tidyPath(path);
    if (!found) throw new Error(`Неверный путь: ${path}`);
    return found;
  }

  private take(message: FromScript, length: number): unknown {
    if ((message.t === 'ask' || message.t === 'answer') && length > LONGEST_SAID)
      throw new Error('Слишком много данных за один раз: не больше 1 МБ');
    switch (message.t) {
      case 'log':
        return output.add(message.level, this.files.placed(String(message.text)));
      case 'ask':
        return this.ask(message as Ask);
      case 'answer':
        this.tasks.finish('http', message.id);
        return send(message.error === undefined ? message : { ...message, error: this.files.placed(String(message.error)) });
      case 'done':
        return this.tasks.finish('update', message.id);
      case 'later':
        return this.putOff(message.id);
      case 'loaded':
        return this.goOn();
      case 'timer':
        return this.wait(message.id, message.ms);
      case 'read':
        return this.files.text(this.path(message.path));
      case 'write':
        return this.write(this.path(message.path), String(message.text), message.append);
      case 'load':
        return this.load(this.path(message.path), message.first);
      case 'keep':
        return this.keep(String(message.key), message.value === null ? null : String(message.value));
      case 'words':
        return worded(message);
      case 'uuid':
        return randomUUID();
      case 'broken':
        return this.fail(this.files.placed(String(message.error)));
    }
  }

  /** Asks the service something, unless the last process has had the answer already. */
  private ask(ask: Ask): void {
    const { current: task } = this.tasks;
    if (line.writableLength > MOST_WAITING || (task ?? this.tasks).asks >= MOST_ASKS) throw new Error(AT_ONCE);
    const of = task?.update && ask.kind === 'api' ? { update: task.update, name: task.nameOf(ask.name) } : undefined;
    const known = of && task?.again('ask', of.name)?.was;
    // Whoever sees what comes of it finds what was kept before.
    this.keeper.handOn();
    if (known) setImmediate(() => this.answered({ t: 'answer', id: ask.id, result: known.value }));
    else asks.take(() => send({ ...ask, of }));
    this.tasks.ask(ask.id);
  }

  answered(answer: Answer): void {
    this.tell(answer, this.tasks.answered(answer.id));
  }

  /** While the first file runs, an update that nobody listens to is told again later. */
  private putOff(id: number): boolean {
    const { current: task } = this.tasks;
    this.early?.push(() => this.tell({ t: 'again', id }, task));
    return !!this.early;
  }

  private goOn(): void {
    for (const again of this.early ?? []) setImmediate(again);
    this.early = undefined;
  }

  /** Keeps a value in the storage. True when the last process has done so already. */
  private keep(key: string, value: string | null): boolean {
    const { current: task } = this.tasks;
    if (task?.again('key', key)) return true;
    this.keeper.set(key, value, task?.update);
    return false;
  }

  private wait(id: number, ms: number | null): void {
    clearTimeout(timers.get(id));
    timers.delete(id);
    if (ms === null) return;
    if (timers.size >= MOST_TIMERS) throw new Error(`Таймеров не может быть больше ${MOST_TIMERS}`);
    const { current: task } = this.tasks;
    const run = () => {
      timers.delete(id);
      if (task || !this.leaving) this.tell({ t: 'timer', id }, task);
    };
    timers.set(id, setTimeout(run, Math.min(Math.max(Number(ms) || 0, 1), LONGEST_WAIT)));
  }

  private write(path: string, text: string, append: boolean): void {
    const { current: task } = this.tasks;
    if (task?.again('file', path)) return;
    this.files.write(path, text, append);
    if (task) this.keeper.wrote(path, task.update);
  }

  private load(path: string, first: boolean): void {
    const head = `globalThis.loaded = ${first ? 'async ' : ''}function (require, module, exports, __filename, __dirname, watched) {`;
    let wrong: string | undefined;
    for (const program of this.files.programs(path, head)) {
      wrong = this.machine?.run(program, path);
      if (!wrong) return;
    }
    // The engine knows the line of a slip, and where in it the whole function began.
    if (wrong) throw new Error(wrong.replace(/(:\d+):\d+$/, '$1') + importsHint(this.files.text(path)));
  }

  /** Has the script deal with something new. While its questions wait in a line, so does that. */
  call(call: Call): void {
    asks.begin(() =>
      this.share.run(() => {
        const { done: _, ...told } = call;
        // What wasn't begun, the next process hears.
        if (!this.leaving) this.pass(told, this.tasks.begin(call));
      }),
    );
  }

  private tell(message: ToScript, task?: Task): void {
    this.share.run(() => this.pass(message, task));
  }

  private pass(message: ToScript, task?: Task): void {
    try {
      const wrong = this.tasks.turn(task, () => this.machine?.tell(JSON.stringify({ ...message, past: task?.past })));
      if (wrong) output.add('error', this.files.placed(wrong));
      this.keeper.handOn();
      if (this.leaving && !this.tasks.busy) this.end();
    } catch (error) {
      this.fail(error instanceof Error ? error.message : String(error));
    }
  }

  /** Ends once the script is through with what it has begun, and at the latest after so many ms. */
  leave(patience: number): void {
    this.leaving = true;
    if (patience && this.tasks.busy) setTimeout(() => this.end(), patience);
    else this.end();
  }

  private end(): void {
    this.machine = undefined;
    this.keeper.end();
    output.end();
    line.end(() => process.exit());
  }

  limit({ quota, share }: Limits): void {
    this.project.quota = quota;
    this.share.change(share);
  }

  /** How much memory the script takes. Counting takes time, so the last figure serves for a while. */
  memory(): number {
    const now = performance.now();
    if (this.machine && now > this.weighed.at + WEIGHED) this.weighed = { at: now, bytes: this.machine.memory() };
    return this.weighed.bytes;
  }
}

let desk: Desk | undefined;
line.on('close', () => process.exit());
hearLines(line, (text) => {
  const message = JSON.parse(text) as ToBot;
  if (message.t === 'ping') return send({ t: 'pong', memory: desk?.memory() ?? 0 });
  if (message.t === 'limits') return desk?.limit(message);
  if (message.t === 'leave') return desk?.leave(message.patience);
  if (message.t === 'answer') return desk?.answered(message);
  if (message.t === 'call') return desk?.call(message);
  send({ t: 'pong', memory: 0 });
  const begun = new Desk(message);
  desk = begun;
  begun.begin().catch((error) => begun.fail(String(error?.message ?? error)));
});
