import { beforeEach, vi } from 'vitest';
import { noteAnswer, reportAnswers } from '#common/answershapes';

// Tests break many connections, after which the client would begin to poll. Only the test of the channel wants that.
localStorage.setItem('qx_rt_pref', '"ws"');

/** Waits until the check passes. */
export const until = <T>(check: () => T | Promise<T>): Promise<T> => vi.waitFor(check, { interval: 2 });

/** A request of the client. The test answers it. */
export interface Asked {
  method: string;
  path: string;
  address: string;
  body: Record<string, unknown> | undefined;
  headers: Record<string, string>;
  answer(data: unknown, status?: number): void;
  answerText(text: string, status: number): void;
  /** Breaks the connection before the answer, or in the middle of it. */
  fail(midway?: boolean): void;
}

/** The test's side of the service. */
export const service = {
  /** Requests without an answer, the oldest first. */
  open: [] as Asked[],
  /** All requests so far, as "GET /api/chats". */
  log: [] as string[],
  /** Answers requests that the test isn't about. Undefined leaves a request to the test. */
  always: (_request: Asked): unknown => undefined,

  /** Waits for an open request whose method and path begin with `start`. */
  async next(start: string): Promise<Asked> {
    const find = () => {
      const at = service.open.findIndex(({ method, path }) => `${method} ${path}`.startsWith(start));
      if (at < 0) throw new Error(`no "${start}" among: ${service.open.map(({ method, path }) => `${method} ${path}`).join(', ')}`);
      return service.open.splice(at, 1)[0];
    };
    return until(find);
  },

  count: (start: string): number => service.log.filter((line) => line.startsWith(start)).length,
};

reportAnswers();

// When a failed test runs again, requests of its first run don't count.
beforeEach(({ task }) => {
  if (task.result?.retryCount) [service.log, service.open] = [[], []];
});

vi.stubGlobal('fetch', (address: string, init: RequestInit = {}): Promise<Response> => {
  const { pathname, search } = new URL(address);
  return new Promise((resolve, reject) => {
    const request: Asked = {
      method: init.method ?? 'GET',
      path: pathname + search,
      address,
      body: typeof init.body === 'string' ? JSON.parse(init.body) : undefined,
      headers: init.headers as Record<string, string>,
      answer(data, status = 200) {
        if (status === 200) noteAnswer(`${request.method} ${pathname}`, data);
        request.answerText(JSON.stringify(data), status);
      },
      answerText: (text, status) =>
        resolve(new Response(text, { status, headers: { 'Content-Type': text[0] === '<' ? 'text/html' : 'application/json' } })),
      fail: (midway) => {
        const broken = new TypeError('Failed to fetch');
        if (midway) resolve(new Response(new ReadableStream({ start: (body) => body.error(broken) })));
        else reject(broken);
      },
    };
    init.signal?.addEventListener('abort', () => reject(init.signal?.reason));
    service.log.push(`${request.method} ${request.path}`);
    const data = service.always(request);
    if (data !== undefined) request.answer(data);
    else service.open.push(request);
  });
});

/** The service's end of a WebSocket. */
export class Line {
  static readonly OPEN = 1;
  static all: Line[] = [];
  static get last(): Line {
    return Line.all.at(-1) as Line;
  }

  readyState = 0;
  sent: { t: string; d: unknown }[] = [];
  onopen?: () => void;
  onclose?: () => void;
  onerror?: () => void;
  onmessage?: (event: { data: string }) => void;

  constructor(readonly address: string) {
    Line.all.push(this);
  }
  send(text: string): void {
    this.sent.push(JSON.parse(text));
  }
  close(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    queueMicrotask(() => this.onclose?.());
  }

  accept(): void {
    this.readyState = Line.OPEN;
    this.onopen?.();
  }
  push(t: string, d: unknown = {}): void {
    noteAnswer(`frame ${t}`, d);
    this.onmessage?.({ data: JSON.stringify({ t, d }) });
  }
}

vi.stubGlobal('WebSocket', Line);
