import { debounce } from './async';
import { bus } from './bus';
import { ls } from './ls';
import { inApp, native } from './platform';
import { findServer, SERVER, SERVERS } from './servers';
import type { UploadResult } from './types';
import { vault } from './vault';

const NO_CONNECTION = 'Нет соединения с сервером';
const ANSWER_WITHIN = 30_000;
/** Even on the slowest line, some more of a file has left by then, or the answer to the whole of it has come. */
const MOVES_WITHIN = 120_000;

/** The error of every server call. Its message is for the user; status 0 means that no answer came. */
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
}

export const offlineError = (error: unknown): boolean => error instanceof ApiError && error.status === 0 && !error.canceled;

/** The session's bearer token, null when signed out. */
export let token: string | null = null;

let stored: Promise<void> = loadToken();

async function loadToken(): Promise<void> {
  const old = ls.get<string | null>('token');
  if (old) {
    // An earlier version kept it in plain sight.
    await vault.set('token', old);
    ls.del('token');
  }
  const kept = old ?? (await vault.get<string>('token'));
  token ??= kept;
}

/** Resolves once the token of the last visit is known and every change of it is stored. */
export const tokenReady = (): Promise<void> => stored;

export function setToken(value: string | null): Promise<void> {
  token = value;
  syncNativeAuth();
  stored = stored.then(() => (value ? vault.set('token', value) : vault.del('token')));
  return stored;
}

/** Lets the native side receive messages and calls while the page sleeps. */
export const syncNativeAuth = (): void => native('setAuth', token ? SERVER : '', token ?? '');

bus.on('server:changed', () => setTimeout(syncNativeAuth));

/** What the service shows in the list of signed-in devices. */
export function deviceName(agent: string): string {
  if (agent.includes('QuorvexApp')) {
    const model = /Android [\d.]+; ([^;)]*?)(?: Build|\))/.exec(agent)?.[1].trim();
    return `Vantiro · ${model || 'Android'}`;
  }
  const first = (names: [RegExp, string][], otherwise: string) => names.find(([sign]) => sign.test(agent))?.[1] ?? otherwise;
  const browser = first(
    [
      [/YaBrowser/, 'Яндекс Браузер'],
      [/Edg\//, 'Edge'],
      [/Firefox/, 'Firefox'],
      [/Chrome/, 'Chrome'],
    ],
    'Safari',
  );
  const system = first(
    [
      [/Android/, 'Android'],
      [/iPhone|iPad/, 'iOS'],
      [/Windows/, 'Windows'],
      [/Mac OS/, 'macOS'],
    ],
    'Linux',
  );
  return `Веб · ${browser}, ${system}`;
}

const device = deviceName(navigator.userAgent);

/** Forum topics and saved-message folders on screen, by chat: messages posted there belong to them. */
export const openTopics = new Map<number, number>();
export const savedFolders = new Map<number, number | null>();

export interface CallOptions {
  signal?: AbortSignal;
  /** For what moves money: never sent a second time by itself, not even to another address. */
  once?: boolean;
  /** Lets the request outlive the page. */
  keepalive?: boolean;
}

type Body = object | undefined;

/** Adds what the screens don't pass themselves: the device on sign-in, the open place on message posts. */
function complete(method: string, path: string, body: Body): Body {
  if (path.startsWith('/api/auth/') && body) return { ...body, device };
  const chat = method === 'POST' && body && /^\/api\/chats\/(\d+)\/messages$/.exec(path);
  if (!chat) return body;
  const id = Number(chat[1]);
  const place: Record<string, unknown> = {};
  if (savedFolders.has(id) && !('saved_folder' in body)) place.saved_folder = savedFolders.get(id);
  if (openTopics.get(id) && !('topic_id' in body)) place.topic_id = openTopics.get(id);
  return { ...body, ...place };
}

async function call<T>(method: string, path: string, body?: Body, { signal, once, keepalive }: CallOptions = {}): Promise<T> {
  const text = body && JSON.stringify(complete(method, path, body));
  const used = token;
  let answered = false;
  const send = async () => {
    const headers: Record<string, string> = { 'Content-Type': 'application/json' };
    if (used) headers.Authorization = `Bearer ${used}`;
    const init: RequestInit = { method, headers, body: text, signal, keepalive };
    const answer = await (method === 'GET' ? fetchInTime(SERVER + path, init) : fetch(SERVER + path, init));
    answered = true;
    // A network that wants a sign-in of its own first puts a page in the place of the answer.
    if (answer.ok && answer.headers.get('Content-Type')?.startsWith('text/html')) throw new TypeError('A page came, no answer');
    return { answer, text: await answer.text() };
  };

  const before = SERVER;
  let result: Awaited<ReturnType<typeof send>>;
  try {
    result = await send();
  } catch (error) {
    if (signal?.aborted) throw error;
    const found = !once && SERVERS.length > 1 ? await findServer() : null;
    // The address that failed may have taken a write all the same; one that began to answer has.
    if (!found || (method !== 'GET' && (found === before || answered))) throw new ApiError(NO_CONNECTION);
    result = await send().catch((again) => {
      throw signal?.aborted ? again : new ApiError(NO_CONNECTION);
    });
  }

  if (inApp && !ls.get('server_ok')) ls.set('server_ok', SERVER);
  const { status, ok } = result.answer;
  const data = parse(result.text);
  if (ok) return data as T;
  const failure = data as Record<string, unknown> | null;
  if (status === 401 && used && used === token && !path.startsWith('/api/auth')) bus.emit('logout');
  if (failure?.bot_check) bus.emit('botcheck');
  throw new ApiError(String(failure?.error ?? `Ошибка ${status}`), status, failure);
}

/** A connection that died without a word would keep a reader waiting for minutes. Once the answer begins, it may take its time. */
async function fetchInTime(address: string, init: RequestInit): Promise<Response> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), ANSWER_WITHIN);
  try {
    return await fetch(address, { ...init, signal: init.signal ? AbortSignal.any([init.signal, limit.signal]) : limit.signal });
  } finally {
    clearTimeout(timer);
  }
}

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** Calls of the service. Each answers the parsed body or rejects with `ApiError`. */
export const api = Object.assign(call, {
  get: <T>(path: string, options?: CallOptions) => call<T>('GET', path, undefined, options),
  post: <T>(path: string, body: object = {}, options?: CallOptions) => call<T>('POST', path, body, options),
  patch: <T>(path: string, body: object = {}, options?: CallOptions) => call<T>('PATCH', path, body, options),
  put: <T>(path: string, body: object = {}, options?: CallOptions) => call<T>('PUT', path, body, options),
  del: <T>(path: string, body?: object, options?: CallOptions) => call<T>('DELETE', path, body, options),
});

export type UploadProgress = (fraction: number, loaded: number, total: number) => void;

/** Sends a file as it is. No fail-over and no retry: the caller decides what a failure means. */
export function upload(file: Blob, name = 'file', onProgress?: UploadProgress, signal?: AbortSignal): Promise<UploadResult> {
  return new Promise((resolve, reject) => {
    const canceled = () => reject(new ApiError('Отправка отменена', 0, null, true));
    if (signal?.aborted) return canceled();
    const request = new XMLHttpRequest();
    request.open('PUT', `${SERVER}/api/upload?name=${encodeURIComponent(name)}`);
    if (token) request.setRequestHeader('Authorization', `Bearer ${token}`);
    request.setRequestHeader('Content-Type', file.type || 'application/octet-stream');
    // A connection that died without a word would keep the file waiting for a quarter of an hour.
    const giveUp = debounce(MOVES_WITHIN, () => {
      reject(new ApiError(NO_CONNECTION));
      request.abort();
    });
    request.upload.onloadend = giveUp;
    request.onloadend = giveUp.cancel;
    request.upload.onprogress = (event) => {
      giveUp();
      if (event.lengthComputable) onProgress?.(event.loaded / event.total, event.loaded, event.total);
    };
    request.onload = () => {
      const data = parse(request.responseText) as (UploadResult & { error?: string }) | null;
      if (request.status >= 200 && request.status < 300 && data) resolve(data);
      else reject(new ApiError(data?.error ?? 'Ошибка загрузки', request.status));
    };
    request.onerror = () => reject(new ApiError(NO_CONNECTION));
    request.onabort = canceled;
    signal?.addEventListener('abort', () => request.abort(), { once: true });
    giveUp();
    request.send(file);
  });
}
