import type { Frame } from '#common/types';
import { ignore } from '../async';
import { SERVER } from './servers';
import { token } from './session';

const OPEN_WITHIN = 6000;
const ANSWER_WITHIN = 10_000;
/** The service holds a question for frames for a while when there are none. */
const FRAMES_WITHIN = 40_000;

/** Why a session is over: nothing came back, the service knows it no longer, or the user's token doesn't count. */
type End = 'lost' | 'forgotten' | 'refused';

interface Owner {
  opened(): void;
  hear(frame: Frame): void;
  /** `unsent`: the frames that the service didn't take. */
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

  private finish(why: End, unsent: string[] = []): void {
    if (this.signal.aborted) return;
    this.life.abort();
    this.owner.over(why, unsent);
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
    while (this.waiting.length && !this.signal.aborted) {
      const frames = this.waiting.splice(0);
      const answer = await this.post(frames).catch(() => null);
      if (answer?.status === 410) this.finish('forgotten', [...frames, ...this.waiting.splice(0)]);
    }
    this.sending = false;
  }

  private post = (frames: string[], keepalive = false): Promise<Response> =>
    ask(`send?sid=${this.sid}`, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: `[${frames}]`, keepalive });

  /** The page ends. By then the browser has ended the question for frames, but the session still takes a last word. */
  sendLast(text: string): void {
    if (this.isOpen) void this.post([text], true).catch(ignore);
  }

  /** What was still to be said goes out first. By then another token may count. */
  async close(): Promise<void> {
    this.life.abort();
    if (!this.isOpen) return;
    const headers = { Authorization: `Bearer ${token}` };
    if (this.waiting.length) await this.post(this.waiting.splice(0), true).catch(ignore);
    await ask(`close?sid=${this.sid}`, { method: 'POST', keepalive: true, headers }).catch(ignore);
  }
}
