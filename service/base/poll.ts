import { randomBytes } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import type { Frame } from '#common/types';
import type { Session } from './guests';
import type { Link, Realtime } from './realtime';
import { refuse } from './refusal';
import type { Routes } from './routes';

const HOLD = 25_000;
const FORGET = 60_000;

/** A device that polls: frames wait here for its next question, or the question waits for frames. */
class Poll implements Link {
  seen = Date.now();
  private frames: string[] = [];
  private answer: (() => void) | null = null;
  /** The `t` of the last question, and the frames that answered it. */
  private asked: string | null = null;
  private told: string[] = [];
  /** The number of the last `POST /rt/send` that was carried out. */
  private taken = 0;

  constructor(
    readonly session: Session,
    private closed: () => void,
  ) {}

  send(...texts: string[]): void {
    this.frames.push(...texts);
    this.answer?.();
  }

  /** Returns the frames since the last question, waits if there are none, and returns an empty list after `HOLD`. */
  next(response: ServerResponse, question: string | null): Promise<Frame[]> {
    // When two questions wait at once, the browser has given up the first.
    this.answer?.();
    // A browser repeats a question whose connection broke: the answer is lost, so its frames go out again.
    if (question && question === this.asked) this.frames.unshift(...this.told);
    this.asked = question;
    this.told = [];
    return new Promise((resolve) => {
      const finish = () => {
        clearTimeout(timer);
        this.answer = null;
        this.seen = Date.now();
        this.told = this.frames.splice(0);
        resolve(this.told.map((text) => JSON.parse(text) as Frame));
      };
      const timer = setTimeout(finish, HOLD);
      response.once('close', () => {
        if (this.answer === finish) finish();
      });
      this.answer = finish;
      if (this.frames.length) finish();
    });
  }

  /** False for a request that the device repeats because it got no answer. */
  takes(number: number): boolean {
    if (!number) return true;
    if (number <= this.taken) return false;
    this.taken = number;
    return true;
  }

  close(): void {
    this.answer?.();
    this.closed();
  }
}

/** The realtime channel for networks that block WebSockets. Returns a function that ends it. */
export function polling(routes: Routes, realtime: Realtime): () => void {
  const polls = new Map<string, Poll>();
  const beat = setInterval(() => {
    for (const poll of polls.values()) if (Date.now() - poll.seen > FORGET) poll.close();
  }, FORGET / 2);

  const pollOf = (session: Session, query: URLSearchParams): Poll => {
    const poll = polls.get(query.get('sid') ?? '');
    if (!poll || poll.session.user_id !== session.user_id) refuse(410, 'Соединение устарело');
    poll.seen = Date.now();
    return poll;
  };

  routes.on('POST /rt/open', ({ session }) => {
    const sid = randomBytes(18).toString('base64url');
    const poll = new Poll(session, () => {
      polls.delete(sid);
      realtime.leave(poll);
    });
    polls.set(sid, poll);
    realtime.join(poll);
    return { sid };
  });
  routes.async('GET /rt/poll', async ({ session, query, response }) => pollOf(session, query).next(response, query.get('t')));
  routes.on('POST /rt/send', ({ session, query, body }) => {
    const poll = pollOf(session, query);
    if (Array.isArray(body) && poll.takes(Number(query.get('n')))) for (const frame of body) realtime.receive(poll, frame);
  });
  routes.on('POST /rt/close', ({ session, query }) => pollOf(session, query).close());

  return () => {
    clearInterval(beat);
    for (const poll of [...polls.values()]) poll.close();
  };
}
