import type { Frame } from '#common/types';
import { ignore, sleep } from '../async';
import { SERVER } from './servers';
import { token } from './session';

const OPEN_WITHIN = 6000;
const ANSWER_WITHIN = 10_000;
/** The service answers after a while even if there are no frames. */
const FRAMES_WITHIN = 40_000;
/** A request without an answer is sent again, each time with twice the time. After `TRIES` the connection counts as lost. */
const TAKEN_WITHIN = 4000;
const TRIES = 4;

/** Why a session ended: no answer, the service doesn't know the session, or it doesn't accept the token. */
type End = 'lost' | 'forgotten' | 'refused';

interface Owner {
  opened(): void;
  hear(frame: Frame): void;
  over(why: End, unsent: string[]): void;
}

const ask = (path: string, init: RequestInit = {}): Promise<Response> =>
  fetch(`${SERVER}/rt/${path}`, {
    cache: 'no-store',
    signal: AbortSignal.timeout(ANSWER_WITHIN),
    ...init,
    headers: { Authorization: `Bearer ${token}`, ...init.headers },
  });

/** One session of long polling: one request waits for frames, others send the client's own. */
export class Polls {
  private sid = '';
  /** When the current poll began, in ms. */
  private askedAt = 0;
  /** Frames for the next request. Sent in requests of their own, they could arrive in any order. */
  private waiting: string[] = [];
  /** Frames of the request that is on its way. */
  private sent: string[] = [];
  /** The number of that request. The service ignores a number that it has had. */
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

  /** After the device has slept, an old poll may never be answered. */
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
        // Each poll has its own time, by which the service knows one that the browser repeats.
        this.askedAt = Math.max(this.askedAt + 1, Date.now());
        const answer = await ask(`poll?sid=${sid}&t=${this.askedAt}`, { signal: this.within(FRAMES_WITHIN) });
        // If even the first poll gets 410, a new session wouldn't work either.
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

  /** Sends a frame. Returns false while there is no session. */
  send(text: string): boolean {
    if (!this.isOpen) return false;
    this.waiting.push(text);
    if (!this.sending) void this.sendAll();
    return true;
  }

  /** Sends one request after another, each with all frames that wait. */
  private async sendAll(): Promise<void> {
    this.sending = true;
    // Collects all frames of the same moment.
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

  /** The page ends and the browser aborts requests on their way: sends them once more, and all frames that wait. */
  async sendRest(): Promise<void> {
    const { sent, waiting, number } = this;
    this.waiting = [];
    await Promise.all([sent.length && this.post(sent, number), waiting.length && this.post(waiting)]).catch(ignore);
  }

  /** Sends a frame when the page has ended. The poll is aborted by then, but the session still takes frames. */
  sendLast(text: string): void {
    if (this.isOpen) void this.post([text]).catch(ignore);
  }

  async close(): Promise<void> {
    this.life.abort();
    if (!this.isOpen) return;
    // `token` may be another one when the rest is sent.
    const headers = { Authorization: `Bearer ${token}` };
    await this.sendRest();
    await ask(`close?sid=${this.sid}`, { method: 'POST', keepalive: true, headers }).catch(ignore);
  }
}
