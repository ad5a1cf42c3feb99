import type { Frame } from '#common/types';
import { ignore, sleep } from '../async';
import { SERVER } from './servers';
import { token } from './session';

const OPEN_WITHIN = 6000;
const ANSWER_WITHIN = 10_000;
/** The service holds a question for frames for a while when there are none. */
const FRAMES_WITHIN = 40_000;
/** A request that got no answer by then goes out again, and has twice the time. After so many the line counts as lost. */
const TAKEN_WITHIN = 4000;
const TRIES = 4;

/** Why a session is over: nothing came back, the service knows it no longer, or the user's token doesn't count. */
type End = 'lost' | 'forgotten' | 'refused';

interface Owner {
  opened(): void;
  hear(frame: Frame): void;
  /** `unsent`: frames that the service may not have got. */
  over(why: End, unsent: string[]): void;
}

const ask = (path: string, init: RequestInit = {}): Promise<Response> =>
  fetch(`${SERVER}/rt/${path}`, {
    cache: 'no-store',
    signal: AbortSignal.timeout(ANSWER_WITHIN),
    ...init,
    headers: { Authorization: `Bearer ${token}`, ...init.headers },
  });

/** One session of long polling: a request waits for frames, and others take along what is to be sent. */
export class Polls {
  private sid = '';
  /** When the service was last asked for frames, in ms. */
  private askedAt = 0;
  /** Frames for the next request: several requests at once could arrive in any order. */
  private waiting: string[] = [];
  /** What is on its way. */
  private sent: string[] = [];
  /** By it the service knows a request that comes a second time. */
  private number = 0;
  private sending = false;
  private readonly life = new AbortController();
  readonly signal = this.life.signal;

  constructor(private readonly owner: Owner) {
    void this.run();
  }

  get isOpen(): boolean {
    return !!this.sid;
  }

  /** After a sleep of the device, the question for frames may be so old that its answer is lost. */
  wake(): void {
    if (Date.now() - this.askedAt > FRAMES_WITHIN) this.finish('forgotten');
  }

  private within = (ms: number): AbortSignal => AbortSignal.any([this.signal, AbortSignal.timeout(ms)]);

  private async run(): Promise<void> {
    const { signal, owner } = this;
    try {
      const answer = await ask('open', { method: 'POST', signal: this.within(OPEN_WITHIN) });
      if (!answer.ok) return this.finish(answer.status === 401 ? 'refused' : 'lost');
      const { sid } = (await answer.json()) as { sid: string };
      if (signal.aborted) return void ask(`close?sid=${sid}`, { method: 'POST' }).catch(ignore);
      this.sid = sid;
      owner.opened();
      for (let questions = 0; !signal.aborted; questions++) {
        // Each question has a time of its own, by which the service knows one that the browser repeats.
        this.askedAt = Math.max(this.askedAt + 1, Date.now());
        const answer = await ask(`poll?sid=${sid}&t=${this.askedAt}`, { signal: this.within(FRAMES_WITHIN) });
        // A session that was unknown from the start would be so again at once.
        if (answer.status === 410) return this.finish(questions ? 'forgotten' : 'lost');
        if (!answer.ok) return this.finish(answer.status === 401 ? 'refused' : 'lost');
        for (const frame of (await answer.json()) as Frame[]) if (!signal.aborted) owner.hear(frame);
      }
    } catch {
      this.finish('lost');
    }
  }

  private finish(why: End): void {
    if (this.signal.aborted) return;
    this.life.abort();
    this.owner.over(why, [...this.sent, ...this.waiting]);
  }

  /** Takes a frame along, or tells that there is no session yet. */
  send(text: string): boolean {
    if (!this.isOpen) return false;
    this.waiting.push(text);
    if (!this.sending) void this.sendAll();
    return true;
  }

  /** One request after another, each with all that has gathered. */
  private async sendAll(): Promise<void> {
    this.sending = true;
    // Frames of the same moment go out in one request.
    await null;
    for (let tries = 0; this.sent.length + this.waiting.length && !this.signal.aborted; ) {
      if (!this.sent.length) {
        this.sent = this.waiting.splice(0);
        this.number++;
      }
      const answer = await this.post(this.sent, this.number, { signal: AbortSignal.timeout(TAKEN_WITHIN * 2 ** tries) }).catch(() => null);
      if (answer?.status === 410) this.finish('forgotten');
      else if (answer && answer.status < 500) {
        this.sent = [];
        tries = 0;
      } else if (++tries < TRIES) await sleep(500 * 2 ** tries);
      else this.finish('lost');
    }
    this.sending = false;
  }

  private post(frames: string[], number?: number, more: RequestInit = { keepalive: true }): Promise<Response> {
    const headers = { 'Content-Type': 'application/json' };
    const path = `send?sid=${this.sid}${number ? `&n=${number}` : ''}`;
    return ask(path, { method: 'POST', headers, body: `[${frames}]`, ...more });
  }

  /** The page ends. The browser breaks off what is on its way: it goes out once more, with all that was still to be said. */
  async sendRest(): Promise<void> {
    const { sent, waiting, number } = this;
    this.waiting = [];
    await Promise.all([sent.length && this.post(sent, number), waiting.length && this.post(waiting)]).catch(ignore);
  }

  /** Says something when the page has ended. The question for frames is broken off by then, but the session still takes a word. */
  sendLast(text: string): void {
    if (this.isOpen) void this.post([text]).catch(ignore);
  }

  async close(): Promise<void> {
    this.life.abort();
    if (!this.isOpen) return;
    // By the time that the rest is out, another token may count.
    const headers = { Authorization: `Bearer ${token}` };
    await this.sendRest();
    await ask(`close?sid=${this.sid}`, { method: 'POST', keepalive: true, headers }).catch(ignore);
  }
}
