import { randomUUID } from 'node:crypto';
import { appendFileSync, readFileSync, statSync } from 'node:fs';
import { Socket } from 'node:net';
import { join } from 'node:path';
import { fullFor, writeWhole } from '../disk';
import surroundings from '../inside/main.ts?program';
import { tidyPath } from '../paths';
import { explained, importsHint } from './hints';
import { Keeper } from './keeper';
import { hearLines, sayLine } from './lines';
import { type Machine, startMachine, worked } from './machine';
import { Output } from './output';
import { Pace } from './pace';
import { LONGEST_SAID, saidBy } from './said';
import { Share } from './share';
import type { Ask, FromBot, FromScript, Limits, Reply, Start, ToBot, ToScript } from './talk';
import { watched } from './watched';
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

/** How many bytes may be on their way to the service before the script has to wait. */
const MOST_WAITING = 4 * LONGEST_SAID;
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
  private share: Share;
  private weighed = { at: Number.NEGATIVE_INFINITY, bytes: 0 };

  constructor(private project: Start) {
    this.share = new Share(project.share, worked);
    this.keeper = new Keeper(project.storage, (changes) => send({ t: 'kept', changes }));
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
    output.flush();
    send({ t: 'started' });
  }

  /** The process can't go on. What breaks at once would break again. */
  fail(error: string): void {
    this.failed = true;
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

  private text(path: string): string {
    try {
      return readFileSync(join(this.project.folder, path), 'utf8');
    } catch {
      throw new Error(`В проекте нет файла ${path}`);
    }
  }

  private take(message: FromScript, length: number): unknown {
    if ((message.t === 'ask' || message.t === 'answer') && length > LONGEST_SAID)
      throw new Error('Слишком много данных за один раз: не больше 1 МБ');
    switch (message.t) {
      case 'log':
        return output.add(message.level, String(message.text));
      case 'ask':
        // Whoever sees what comes of it finds what was kept before.
        this.keeper.handOn();
        if (line.writableLength > MOST_WAITING || !asks.take(() => send(message as Ask))) throw new Error(AT_ONCE);
        return undefined;
      case 'answer':
        return send(message);
      case 'timer':
        return this.wait(message.id, message.ms);
      case 'read':
        return this.text(this.path(message.path));
      case 'write':
        return this.write(this.path(message.path), String(message.text), message.append);
      case 'load':
        return this.load(this.path(message.path), message.first);
      case 'keep':
        return this.keeper.set(String(message.key), message.value === null ? null : String(message.value));
      case 'words':
        return worded(message);
      case 'uuid':
        return randomUUID();
      case 'broken':
        return this.fail(String(message.error));
    }
  }

  private wait(id: number, ms: number | null): void {
    clearTimeout(timers.get(id));
    timers.delete(id);
    if (ms === null) return;
    if (timers.size >= MOST_TIMERS) throw new Error(`Таймеров не может быть больше ${MOST_TIMERS}`);
    const run = () => {
      timers.delete(id);
      this.tell({ t: 'timer', id });
    };
    timers.set(id, setTimeout(run, Math.min(Math.max(Number(ms) || 0, 1), LONGEST_WAIT)));
  }

  private write(path: string, text: string, append: boolean): void {
    if (!path.startsWith('data/')) throw new Error('Скрипт может записывать файлы только в папку data/');
    const { folder, quota } = this.project;
    const longer = append ? statSync(join(folder, path), { throwIfNoEntry: false }) : undefined;
    const full = fullFor(folder, Buffer.byteLength(text) + (longer?.size ?? 0), quota, path);
    if (full) throw new Error(full);
    if (longer) appendFileSync(join(folder, path), text);
    else writeWhole(folder, path, text);
  }

  private load(path: string, first: boolean): void {
    const head = `globalThis.loaded = ${first ? 'async ' : ''}function (require, module, exports, __filename, __dirname, watched) {`;
    const source = this.text(path);
    const compile = (text: string) => this.machine?.run(`${head}${text}\n}`, path);
    // Where that can't be compiled, the file as it was written tells why.
    const wrong = compile(watched(source)) && compile(source);
    // The engine knows the line of a slip, and where in it the whole function began.
    if (wrong) throw new Error(wrong.replace(/(:\d+):\d+$/, '$1') + importsHint(source));
  }

  tell(message: ToScript): void {
    this.share.run(() => this.pass(message));
  }

  private pass(message: ToScript): void {
    if (message.t === 'call' && message.kind === 'update') send({ t: 'heard', id: message.id });
    try {
      const wrong = this.machine?.tell(JSON.stringify(message));
      if (wrong) output.add('error', wrong);
      this.keeper.handOn();
    } catch (error) {
      this.fail(error instanceof Error ? error.message : String(error));
    }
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
  if (message.t !== 'start') return desk?.tell(message);
  send({ t: 'pong', memory: 0 });
  const begun = new Desk(message);
  desk = begun;
  begun.begin().catch((error) => begun.fail(String(error?.message ?? error)));
});
