import { randomUUID } from 'node:crypto';
import { Socket } from 'node:net';
import surroundings from '../inside/main.ts?program';
import { tidyPath } from '../paths';
import { Files } from './files';
import { explained, importsHint } from './hints';
import { Keeper } from './keeper';
import { postLine, receiveLines } from './lines';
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
 * The process of a bot. Its script runs in an engine of its own and reaches only this program. Everything that concerns others is
 * decided by the service.
 */

/** How long a script can run without a pause, in ms. */
const TURN = 1000;
const MOST_TIMERS = 1000;
const WEIGHED = 4000;
const LONGEST_WAIT = 2 ** 31 - 1;
/** Requests to the service in a second. Further ones wait. */
const ASKS_A_SECOND = 30;

/** The first file can wait so many ms before it adds all handlers. Until then, updates without a handler are kept. */
const LONGEST_FIRST = 10_000;

/** When so many bytes wait to be sent to the service, further requests are refused. */
const MOST_WAITING = 4 * LONGEST_SAID;
/** The most open requests of an update, and those outside of updates. */
const MOST_ASKS = 200;
const AT_ONCE = 'Слишком много запросов сразу: дождитесь ответов, с await';

/** The connection to the service. */
const line = new Socket({ fd: 3, readable: true, writable: true });

/** Sends a message to the service. Scripts influence its content, so it is rebuilt from the known fields. */
const send = (message: FromBot, done?: () => void): void => postLine(line, saidBy(message) ?? {}, done);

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
  /** Calls that repeat updates which nobody handled yet. Undefined once the first file has finished. */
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
    const wrong = this.machine.post(JSON.stringify({ t: 'start', entry, env, siteUrl, storage } satisfies ToScript));
    if (wrong) return this.fail(wrong);
    // The first file has thrown an error.
    if (this.failed) return;
    this.keeper.handOn();
    this.begun = true;
    // A first file may never finish.
    setTimeout(() => this.goOn(), LONGEST_FIRST);
    output.flush();
    send({ t: 'started' });
  }

  /** Ends the process after an error that would happen again. */
  fail(error: string): void {
    this.failed = true;
    this.keeper.end();
    output.end();
    send({ t: 'failed', error: explained(error), final: !this.begun }, () => process.exit(1));
  }

  /** Handles a message from the script, and returns the answer as JSON. */
  private answer(text: string): string {
    let reply: Reply;
    try {
      reply = { result: this.take(JSON.parse(text), text.length) };
    } catch (error) {
      // Errors of the file system contain paths of this machine.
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

  /** Sends a request to the service, unless the answer is known from the process before. */
  private ask(ask: Ask): void {
    const { current: task } = this.tasks;
    if (line.writableLength > MOST_WAITING || (task ?? this.tasks).asks >= MOST_ASKS) throw new Error(AT_ONCE);
    const of = task?.update && ask.kind === 'api' ? { update: task.update, name: task.nameOf(ask.name) } : undefined;
    const known = of && task?.again('ask', of.name)?.was;
    // The storage goes first, so that whoever sees the effect finds it up to date.
    this.keeper.handOn();
    if (known) setImmediate(() => this.answered({ t: 'answer', id: ask.id, result: known.value }));
    else asks.take(() => send({ ...ask, of }));
    this.tasks.ask(ask.id);
  }

  answered(answer: Answer): void {
    this.post(answer, this.tasks.answered(answer.id));
  }

  /** Keeps an update for which there is no handler yet. False when the first file has finished. */
  private putOff(id: number): boolean {
    const { current: task } = this.tasks;
    this.early?.push(() => this.post({ t: 'again', id }, task));
    return !!this.early;
  }

  private goOn(): void {
    for (const again of this.early ?? []) setImmediate(again);
    this.early = undefined;
  }

  /** Stores a value. True if the process before had stored it already. */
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
      if (task || !this.leaving) this.post({ t: 'timer', id }, task);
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
    // The engine knows the line of a syntax error, but the column is that of the whole function.
    if (wrong) throw new Error(wrong.replace(/(:\d+):\d+$/, '$1') + importsHint(this.files.text(path)));
  }

  /** Passes a call to the script. It waits while too many requests are open. */
  call(call: Call): void {
    asks.begin(() =>
      this.share.run(() => {
        const { done: _, ...told } = call;
        // Calls that weren't begun go to the next process.
        if (!this.leaving) this.pass(told, this.tasks.begin(call));
      }),
    );
  }

  private post(message: ToScript, task?: Task): void {
    this.share.run(() => this.pass(message, task));
  }

  private pass(message: ToScript, task?: Task): void {
    try {
      const wrong = this.tasks.turn(task, () => this.machine?.post(JSON.stringify({ ...message, past: task?.past })));
      if (wrong) output.add('error', this.files.placed(wrong));
      this.keeper.handOn();
      if (this.leaving && !this.tasks.busy) this.end();
    } catch (error) {
      this.fail(error instanceof Error ? error.message : String(error));
    }
  }

  /** Ends the process when the script has finished its work, at the latest after `patience` ms. */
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

  /** The script's memory in bytes. Measuring is slow, so the result is used for some time. */
  memory(): number {
    const now = performance.now();
    if (this.machine && now > this.weighed.at + WEIGHED) this.weighed = { at: now, bytes: this.machine.memory() };
    return this.weighed.bytes;
  }
}

let desk: Desk | undefined;
line.on('close', () => process.exit());
receiveLines(line, (text) => {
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
