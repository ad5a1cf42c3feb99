import type { RefusalCode } from '#common/refusals';
import { sleep } from './async';
import { bus } from './bus';
import { isEnding } from './ending';
import { ls } from './ls';
import { findServer, SERVER, SERVERS } from './net/servers';
import { token } from './net/session';
import { inApp } from './platform';
import type { Check } from './records';
import { setOut } from './since';

export const NO_CONNECTION = 'Нет соединения с сервером';

/**
 * How long a request waits for the beginning of its answer, in ms. On a dead connection it would hang for minutes, and take up one of the
 * few that a browser allows.
 */
const ANSWER_WITHIN = 30_000;
/** In characters. Browsers allow 64 KB for the bodies of all `keepalive` requests together. */
const OUTLIVES = 20_000;
/** How long the rest of an answer may take, in ms. */
const REST_WITHIN = 120_000;

/** The error of every request to the service. Its message is for the user; status 0 means that no answer came. */
export class ApiError extends Error {
  constructor(
    message: string,
    readonly status = 0,
    readonly data: Record<string, unknown> | null = null,
    readonly canceled = false,
  ) {
    super(message);
    this.name = 'ApiError';
  }

  get code(): RefusalCode | undefined {
    return this.data?.code as RefusalCode | undefined;
  }
}

export const offlineError = (error: unknown): boolean => error instanceof ApiError && error.status === 0 && !error.canceled;

export const isRefused = (error: unknown, code: RefusalCode): boolean => error instanceof ApiError && error.code === code;

/** Whether the request may have been carried out all the same: no answer came, a gateway answered, or the session had ended. */
export const isUnanswered = (error: unknown): boolean =>
  !(error instanceof ApiError) || !error.status || [401, 502, 503, 504].includes(error.status);

export interface CallOptions {
  signal?: AbortSignal;
  /** For payments: never sent a second time, not even to another address. */
  once?: boolean;
  /** Lets the request outlive the page, if it is small enough. */
  keepalive?: boolean;
  /** The token of another account than the page's own. */
  token?: string;
  /** The service may answer whenever it is ready: there is no time limit. */
  held?: boolean;
}

interface Door<T> {
  as: Check<T>;
}

type Options<T> = CallOptions & Partial<Door<T>>;

async function call<T>(method: string, path: string, body?: object, options: Options<T> = {}): Promise<T> {
  // `setOut` notes changes until the answer is there. For a request that stays open, that would never end.
  if (options.held) return ask(method, path, body, options);
  const land = setOut();
  try {
    const answer = await ask(method, path, body, options);
    land(answer);
    return answer;
  } catch (error) {
    land();
    throw error;
  }
}

/** For how many ms the service has a client wait that sends too much at once; 0 for any other refusal. */
export const pauseFor = (failure: Record<string, unknown> | null): number =>
  // Without bounds, all requests would come back at once, or much too late where the clocks differ.
  failure?.code === 'too_fast' ? Math.min(Math.max(Number(failure.retry_at) - Date.now(), 1000), 15_000) : 0;

async function ask<T>(
  method: string,
  path: string,
  body?: object,
  { as, signal, once, keepalive, held, token: other }: Options<T> = {},
  patience = 10,
): Promise<T> {
  const text = body && JSON.stringify(body);
  const outlives = keepalive || (isEnding() && (text?.length ?? 0) < OUTLIVES);
  const used = other ?? token;
  let answered = false;
  const send = async () => {
    const headers: Record<string, string> = { 'Content-Type': 'application/json' };
    if (used) headers.Authorization = `Bearer ${used}`;
    const limit = new AbortController();
    const giveUp = () => limit.abort();
    let timer = held ? undefined : setTimeout(giveUp, ANSWER_WITHIN);
    try {
      const either = signal ? AbortSignal.any([signal, limit.signal]) : limit.signal;
      const answer = await fetch(SERVER + path, { method, headers, body: text, signal: either, keepalive: outlives });
      answered = true;
      clearTimeout(timer);
      timer = setTimeout(giveUp, REST_WITHIN);
      // In hotels and trains, the network answers with its sign-in page.
      if (answer.ok && answer.headers.get('Content-Type')?.startsWith('text/html')) throw new TypeError('A page came, no answer');
      return { answer, text: await answer.text() };
    } finally {
      clearTimeout(timer);
    }
  };

  const before = SERVER;
  let result: Awaited<ReturnType<typeof send>>;
  try {
    result = await send();
  } catch (error) {
    if (signal?.aborted) throw error;
    const found = !once && SERVERS.length > 1 ? await findServer() : null;
    // A write may have arrived at the address that failed. It goes to another one only if no answer had begun.
    if (!found || (method !== 'GET' && (found === before || answered))) throw new ApiError(NO_CONNECTION);
    result = await send().catch((again) => {
      throw signal?.aborted ? again : new ApiError(NO_CONNECTION);
    });
  }

  if (inApp && !ls.get('server_ok')) ls.set('server_ok', SERVER);
  const { status, ok } = result.answer;
  const data = parseJson(result.text);
  if (ok) {
    const sound = as ? as(data) : (data as T);
    if (sound === undefined) throw new ApiError('Сервис ответил непонятно. Попробуйте позже', status);
    return sound;
  }
  const failure = data as Record<string, unknown> | null;
  if (status === 401 && used && used === token && !path.startsWith('/api/auth')) bus.emit('logout');
  if (failure?.bot_check) bus.emit('botcheck');
  const wait = patience && !signal?.aborted ? pauseFor(failure) : 0;
  if (wait) {
    await sleep(wait);
    return ask(method, path, body, { as, signal, once, keepalive, held, token: other }, patience - 1);
  }
  throw new ApiError(String(failure?.error ?? `Ошибка ${status}`), status, failure);
}

/** A key by which the service knows a request that arrives twice: browsers repeat requests on a broken connection. */
export const requestKey = (): string => `${Date.now()}-${Math.random()}`;

export const parseJson = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** Requests to the service. They return the parsed answer or reject with `ApiError`. */
export const api = Object.assign(call, {
  /** Lists need a check, `as`: one odd record would break the whole screen. */
  get: <T>(path: string, ...[options]: T extends readonly unknown[] ? [CallOptions & Door<T>] : [(CallOptions & Partial<Door<T>>)?]) =>
    call<T>('GET', path, undefined, options),
  post: <T>(path: string, body: object = {}, options?: CallOptions & Partial<Door<T>>) => call<T>('POST', path, body, options),
  patch: <T>(path: string, body: object = {}, options?: CallOptions & Partial<Door<T>>) => call<T>('PATCH', path, body, options),
  put: <T>(path: string, body: object = {}, options?: CallOptions) => call<T>('PUT', path, body, options),
  del: <T>(path: string, body?: object, options?: CallOptions & Partial<Door<T>>) => call<T>('DELETE', path, body, options),
});
