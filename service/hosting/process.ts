import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { MessagePort } from 'node:worker_threads';
import { Refusal, refuse } from '../base/refusal';
import type { BotUpdate, Done } from '../bots/updates';
import { comingFor } from './disk';
import engine from './engine/main.ts?program';
import type { Answer, Ask, Call, Kept, Limits, LogLine, Start, ToBot } from './engine/talk';
import { guarded } from './guard';
import { startProcess } from './porter';
import type { News } from './porter/news';

/**
 * Options of Node.js for the process around the script: its memory in MB, and a stack larger than the script's. `--liftoff-only`
 * doesn't optimize WebAssembly, which would double the memory.
 */
const OPTIONS = ['--max-old-space-size=48', '--stack-size=3000', '--liftoff-only', '--input-type=module', '--no-warnings'];

/** Options that let the process read only the engine's packages and its own project, and write only to `data/`. */
export function reachOf(folder: string): string[] {
  const found = createRequire(import.meta.url).resolve('quickjs-emscripten-core');
  const packages = join(found.slice(0, found.lastIndexOf('node_modules')), 'node_modules');
  const coming = comingFor(folder, '*');
  const model = process.allowedNodeEnvironmentFlags.has('--permission') ? '--permission' : '--experimental-permission';
  return [
    model,
    ...[join(packages, '*'), join(folder, '*'), coming].map((path) => `--allow-fs-read=${path}`),
    ...[join(folder, 'data', '*'), coming].map((path) => `--allow-fs-write=${path}`),
  ];
}

const BEAT = 1000;
/**
 * Some built-in functions run long and can't be interrupted. A process that is silent but uses the processor for so many seconds
 * hangs in one.
 */
const LONGEST_SILENCE = 3;
/** On systems that don't report the processor time, a process hangs after so many silent beats. */
const MISSED_BEATS = 12;

/**
 * The most open requests and updates of a process, and their characters. Visitors of the bot's site have a limit of their own, so
 * that people who write to the bot don't wait for them.
 */
const MOST_CALLS = 500;
const LARGEST_CALLS = 1 << 20;
const MOST_UPDATES = 100;
const LARGEST_UPDATES = 4 << 20;

/** A process that should have ended is killed after so many more ms. */
const LAST_PATIENCE = 1500;

export interface Listener {
  started: () => void;
  log: (lines: LogLine[]) => void;
  kept: (kept: Kept) => void;
  /** The script has begun with an update. */
  begun: () => void;
  /** The script has sent a request to the service. */
  asked: (ask: Ask) => Promise<unknown>;
  /** The process has ended by itself. */
  ended: (error: string, how: Ending) => void;
}

export interface Ending {
  /** Another start would end in the same way. */
  final: boolean;
  /** It had to be killed. */
  hung: boolean;
  /** The update that the script was handling, or 0. */
  at: number;
}

/** The processor time of a process in seconds, if the system reports it. */
function workedBy(pid = 0): number | undefined {
  try {
    const fields = readFileSync(`/proc/${pid}/stat`, 'latin1').split(') ')[1].split(' ');
    return (Number(fields[11]) + Number(fields[12])) / 100;
  } catch {
    return undefined;
  }
}

/** The process of a running bot. It has no environment and no network, and only its own files. */
export class BotProcess {
  readonly began = Date.now();
  memory = 0;

  /** Resolves when the script has started, or the process is over. */
  readonly ready: Promise<void>;
  private isReady = () => {};
  /** Resolves when the process has ended. */
  readonly gone: Promise<void>;
  private isGone = () => {};

  private line: MessagePort;
  private pid?: number;
  private release = () => {};
  private calls = new Map<number, { size: number; settle: (answer: Answer) => void }>();
  /** Updates that the script hasn't begun with, with their size. */
  private unbegun = new Map<number, number>();
  /** Characters of these updates, and of the open requests. */
  private updates = 0;
  private questions = 0;
  private held?: string[] = [];
  private last = 0;
  private beat: NodeJS.Timeout;
  /** Beats since the last message, and the processor time at that moment. Undefined before the process has begun. */
  private silent?: { beats: number; worked?: number };
  private error?: { error: string; final: boolean; hung: boolean };
  private at = 0;
  private leaving = false;
  /** The process is over, and its messages are ignored. */
  over = false;

  constructor(
    start: Omit<Start, 't'>,
    owner: number,
    private listener: Listener,
  ) {
    this.ready = new Promise((done) => {
      this.isReady = done;
    });
    this.gone = new Promise((done) => {
      this.isGone = done;
    });
    const coming = dirname(comingFor(start.folder, ''));
    if (!existsSync(coming)) mkdirSync(coming);
    this.line = startProcess({
      args: [...OPTIONS, ...reachOf(start.folder), '-'],
      // Node.js finds the engine's packages from here.
      cwd: import.meta.dirname,
      program: engine,
      owner,
    });
    this.line.on('message', (news: News) => this.receive(news));
    this.line.on('close', () => {
      this.end('Процесс бота прервался');
      this.isGone();
    });
    this.beat = setInterval(() => this.check(), BEAT);
    this.send({ t: 'start', ...start });
  }

  private send(message: ToBot): void {
    this.line.postMessage(`${JSON.stringify(message)}\n`);
  }

  private receive(message: News): void {
    if (message.t === 'began') {
      this.pid = message.pid;
      this.release = guarded(message.pid);
      return;
    }
    if (message.t === 'over') this.release();
    if (this.over) return;
    if (this.silent) this.silent = { beats: 0 };
    if (message.t === 'started') this.begin();
    else if (message.t === 'log') this.listener.log(message.lines);
    else if (message.t === 'kept') this.listener.kept(message);
    else if (message.t === 'failed') this.error = { ...message, hung: false };
    else if (message.t === 'at') this.takeOff(message.id);
    else if (message.t === 'over')
      this.end(
        /heap out of memory/.test(message.complaint)
          ? 'Скрипту не хватило памяти'
          : `Процесс бота прервался${message.signal ? ` (${message.signal})` : ''}`,
      );
    else if (message.t === 'pong') {
      this.silent = { beats: 0 };
      this.memory = message.memory;
    } else if (message.t === 'ask') void this.answer(message);
    else this.settle(message);
  }

  private begin(): void {
    for (const call of this.held ?? []) this.line.postMessage(call);
    this.held = undefined;
    this.isReady();
    this.listener.started();
  }

  private async answer(ask: Ask): Promise<void> {
    const { id } = ask;
    try {
      this.send({ t: 'answer', id, result: await this.listener.asked(ask) });
    } catch (error) {
      this.send({ t: 'answer', id, error: error instanceof Error ? error.message : String(error) });
    }
  }

  private settle(answer: Answer): void {
    const call = this.calls.get(answer.id);
    if (!call) return;
    this.calls.delete(answer.id);
    this.questions -= call.size;
    call.settle(answer);
  }

  private takeOff(update: number): void {
    this.at = update;
    const size = this.unbegun.get(update);
    if (size === undefined) return;
    this.unbegun.delete(update);
    this.updates -= size;
    this.listener.begun();
  }

  private check(): void {
    if (!this.silent) return;
    if (!this.silent.beats) {
      this.silent = { beats: 1, worked: workedBy(this.pid) };
      return this.send({ t: 'ping' });
    }
    const { worked } = this.silent;
    const now = worked === undefined ? undefined : workedBy(this.pid);
    const hangs = now === undefined ? this.silent.beats > MISSED_BEATS : now - Number(worked) > LONGEST_SILENCE;
    this.silent.beats++;
    if (!hangs) return;
    this.error = { error: 'Бот перестал отвечать: скрипт надолго занял процессор', final: false, hung: true };
    this.line.postMessage(null);
  }

  limit(limits: Limits): void {
    this.send({ t: 'limits', ...limits });
  }

  /** Whether it can take another update. */
  get hasRoom(): boolean {
    return !this.held && this.unbegun.size < MOST_UPDATES && this.updates < LARGEST_UPDATES;
  }

  /** Sends an update to the script, with what an earlier process has done for it. */
  handOver(update: BotUpdate, done?: Done[]): void {
    const { update_id: id } = update;
    const size = this.post({ t: 'call', id, kind: 'update', data: update, done });
    this.unbegun.set(id, size);
    this.updates += size;
  }

  /** Sends a call to the script, or keeps it until the script has started. Returns its length. */
  private post(call: Call): number {
    const text = `${JSON.stringify(call)}\n`;
    if (this.held) this.held.push(text);
    else this.line.postMessage(text);
    return text.length;
  }

  /** Refuses requests while the script is too busy. */
  needTime(): void {
    if (this.over) refuse(503, 'Бот остановлен');
    if (this.calls.size >= MOST_CALLS || this.questions >= LARGEST_CALLS) refuse(503, 'Бот не успевает отвечать. Попробуйте через минуту');
  }

  /** Sends a request to the script and waits for the answer. */
  async call(kind: Call['kind'], data: unknown, patience: number): Promise<unknown> {
    this.needTime();
    const id = ++this.last;
    return new Promise((done, fail) => {
      const timer = setTimeout(() => this.settle({ t: 'answer', id, error: 'Бот не ответил вовремя' }), patience);
      const settle = ({ result, error }: Answer) => {
        clearTimeout(timer);
        if (error === undefined) done(result);
        else fail(new Refusal(502, error));
      };
      const size = this.post({ t: 'call', id, kind, data });
      this.questions += size;
      this.calls.set(id, { size, settle });
    });
  }

  private end(otherwise: string): void {
    if (this.over) return;
    const { error, final, hung } = this.error ?? { error: otherwise, final: false, hung: false };
    this.close();
    if (!this.leaving) this.listener.ended(error, { final, hung, at: this.at });
  }

  /** Lets the script finish its work within `patience` ms and send its storage. Then the process ends. */
  leave(patience: number): void {
    if (this.held) return this.close();
    if (this.over || this.leaving) return;
    this.leaving = true;
    this.send({ t: 'leave', patience });
    setTimeout(() => this.line.postMessage(null), patience + LAST_PATIENCE).unref();
  }

  /** Ends the process and ignores its last messages. */
  close(): void {
    this.over = true;
    this.isReady();
    clearInterval(this.beat);
    for (const id of this.calls.keys()) this.settle({ t: 'answer', id, error: 'Бот остановлен' });
    this.line.postMessage(null);
  }
}
