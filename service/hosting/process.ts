import { type ChildProcess, spawn } from 'node:child_process';
import { Refusal } from '../base/refusal';
import type { BotUpdate } from '../bots/updates';
import engine from './engine/main.ts?program';
import type { Answer, Ask, Call, FromBot, Limits, LogLine, Start, ToBot } from './engine/talk';
import { guarded } from './guard';

/**
 * For what hands things on between the script and the service: so many megabytes, a stack that outlasts the script's, and
 * an engine that isn't compiled a second time to be faster, which takes as much memory as all the rest.
 */
const OPTIONS = ['--max-old-space-size=48', '--stack-size=3000', '--liftoff-only', '--input-type=module'];

const BEAT = 4000;
/** Some built-in functions compute for long and can't be interrupted. */
const MISSED_BEATS = 3;

/** How many things a bot may have on its table. More than that, and it doesn't keep up. */
const MOST_CALLS = 500;

export interface Ears {
  started: () => void;
  log: (lines: LogLine[]) => void;
  kept: (changes: Record<string, string | null>) => void;
  /** The script wants something of the service. */
  asked: (ask: Ask) => Promise<unknown>;
  /** The process is gone by itself. `final` when another start would end the same way. */
  ended: (error: string, final: boolean) => void;
}

/** One bot at work, in a process that has nothing of the service's: no environment, no file, no socket. */
export class BotProcess {
  readonly began = Date.now();
  memory = 0;

  private child: ChildProcess;
  private calls = new Map<number, (answer: Answer) => void>();
  private held?: Call[] = [];
  private last = 0;
  private beat: NodeJS.Timeout;
  /** Beats since it was last heard; nothing before it has begun. */
  private silent?: number;
  private error?: { error: string; final: boolean };
  private over = false;

  constructor(
    start: Omit<Start, 't'>,
    private ears: Ears,
    beat = BEAT,
  ) {
    this.child = spawn(process.execPath, [...OPTIONS, '-'], {
      // The engine's packages are found from here.
      cwd: import.meta.dirname,
      env: {},
      stdio: ['pipe', 'ignore', 'pipe', 'ipc'],
    });
    guarded(this.child);
    let complaint = '';
    this.child.stderr?.on('data', (part) => {
      complaint = `${complaint}${part}`.slice(-2000);
    });
    this.child.stdin?.on('error', () => {}).end(engine);
    this.child.on('error', (error) => this.end(error.message));
    this.child.on('close', (_code, signal) =>
      this.end(
        /heap out of memory/.test(complaint) ? 'Скрипту не хватило памяти' : `Процесс бота прервался${signal ? ` (${signal})` : ''}`,
      ),
    );
    this.child.on('message', (message: FromBot) => this.hear(message));
    this.beat = setInterval(() => this.check(), beat);
    this.send({ t: 'start', ...start });
  }

  /** Says something to the script, which hears nothing before it has begun. */
  private say(call: Call): void {
    if (this.held) this.held.push(call);
    else this.send(call);
  }

  private send(message: ToBot): void {
    if (this.child.connected) this.child.send(message, () => {});
  }

  private hear(message: FromBot): void {
    if (this.over) return;
    if (message.t === 'started') this.begin();
    else if (message.t === 'log') this.ears.log(message.lines);
    else if (message.t === 'kept') this.ears.kept(message.changes);
    else if (message.t === 'failed') this.error = message;
    else if (message.t === 'pong') {
      this.silent = 0;
      this.memory = message.memory;
    } else if (message.t === 'ask') void this.answer(message);
    else this.settle(message);
  }

  private begin(): void {
    this.ears.started();
    for (const call of this.held ?? []) this.send(call);
    this.held = undefined;
  }

  private async answer(ask: Ask): Promise<void> {
    const { id } = ask;
    try {
      this.send({ t: 'answer', id, result: await this.ears.asked(ask) });
    } catch (error) {
      this.send({ t: 'answer', id, error: error instanceof Error ? error.message : String(error) });
    }
  }

  private settle(answer: Answer): void {
    this.calls.get(answer.id)?.(answer);
    this.calls.delete(answer.id);
  }

  private check(): void {
    if (this.silent === undefined) return;
    if (this.silent++ < MISSED_BEATS) return this.send({ t: 'ping' });
    this.error = { error: 'Бот перестал отвечать: скрипт надолго занял процессор', final: false };
    this.child.kill('SIGKILL');
  }

  limit(limits: Limits): void {
    this.send({ t: 'limits', ...limits });
  }

  /** Tells the bot of something that has happened. */
  tell(update: BotUpdate): void {
    this.say({ t: 'call', id: 0, kind: 'update', data: update });
  }

  /** Asks the script something, and waits for its answer. */
  call(kind: Call['kind'], data: unknown, patience: number): Promise<unknown> {
    if (this.over) return Promise.reject(new Refusal(503, 'Бот остановлен'));
    if (this.calls.size >= MOST_CALLS) return Promise.reject(new Refusal(503, 'Бот не успевает отвечать'));
    const id = ++this.last;
    return new Promise((done, fail) => {
      const timer = setTimeout(() => this.settle({ t: 'answer', id, error: 'Бот не ответил вовремя' }), patience);
      this.calls.set(id, ({ result, error }) => {
        clearTimeout(timer);
        if (error === undefined) done(result);
        else fail(new Refusal(502, error));
      });
      this.say({ t: 'call', id, kind, data });
    });
  }

  private end(otherwise: string): void {
    if (this.over) return;
    const { error, final } = this.error ?? { error: otherwise, final: false };
    this.close();
    this.ears.ended(error, final);
  }

  /** Ends the process, of which nothing is heard from now on. Gives the updates that came before it had begun. */
  close(): BotUpdate[] {
    this.over = true;
    clearInterval(this.beat);
    for (const id of this.calls.keys()) this.settle({ t: 'answer', id, error: 'Бот остановлен' });
    this.child.kill('SIGKILL');
    return this.held?.filter(({ kind }) => kind === 'update').map(({ data }) => data as BotUpdate) ?? [];
  }
}
