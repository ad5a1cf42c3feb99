import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished } from 'vitest';
import { WebSocket } from 'ws';
import { noteAnswer, reportAnswers } from '#common/answershapes';
import type { Chat, Frame, Me, Message } from '#common/types';
import type { Database } from './base/database';
import { type Running, type Settings, startService } from './main';
import { accountOf } from './wallet/books';

/** A service on an empty folder for the tests of one file, and people who use it over the network. */

export let service: Running;
export const printed: string[] = [];
/** Restarts the service with the same data. Afterwards, people have to call `listen` again. */
export let restart: () => Promise<void>;

export function useService(settings: Settings = {}): void {
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  reportAnswers();
  const start = async () => {
    service = await startService({ proxies: 1, ...settings, port: 0, data: folder, print: (line) => printed.push(line) });
  };
  restart = async () => {
    await service.close();
    await start();
  };
  beforeAll(start);
  afterAll(async () => {
    await service.close();
    rmSync(folder, { recursive: true });
  });
}

/** The service's local address, whatever its public one. */
const here = (): string => `http://127.0.0.1:${service.port}`;

export interface Answer<T> {
  status: number;
  body: T & { error?: string; retry_at?: number };
}

export async function ask<T>(
  method: string,
  path: string,
  body?: unknown,
  token?: string,
  url = here(),
  more: Record<string, string> = {},
): Promise<Answer<T>> {
  const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }), ...more };
  const answer = await fetch(url + path, { method, headers, body: body === undefined ? undefined : JSON.stringify(body) });
  const record = await answer.json();
  if (answer.ok) noteAnswer(`${method} ${path}`, record);
  return { status: answer.status, body: record };
}

export class Person {
  readonly frames: Frame[] = [];
  private wake = () => {};
  private socket?: WebSocket;

  constructor(
    readonly me: Me,
    readonly token: string,
  ) {}

  ask = <T>(method: string, path: string, body?: unknown): Promise<Answer<T>> => ask<T>(method, path, body, this.token);

  private async must<T>(method: string, path: string, body?: unknown): Promise<T> {
    const answer = await this.ask<T>(method, path, body);
    if (answer.status !== 200) throw new Error(`${method} ${path}: ${answer.status} ${answer.body.error}`);
    return answer.body;
  }
  get = <T>(path: string) => this.must<T>('GET', path);
  post = <T>(path: string, body: unknown = {}) => this.must<T>('POST', path, body);

  say = (chat: number, text: string, more: object = {}) =>
    this.post<Message>(`/api/chats/${chat}/messages`, { type: 'text', text, ...more });
  chatWith = (other: Person) => this.post<Chat>('/api/chats/private', { user_id: other.me.id });
  chat = (id: number) => this.get<Chat>(`/api/chats/${id}`);

  async listen(): Promise<this> {
    const socket = new WebSocket(`ws://127.0.0.1:${service.port}/ws?token=${this.token}`);
    this.socket = socket;
    socket.on('message', (data) => {
      const frame = JSON.parse(String(data)) as Frame;
      noteAnswer(`frame ${frame.t}`, frame.d);
      this.frames.push(frame);
      this.wake();
    });
    onTestFinished(() => socket.terminate());
    await new Promise((open) => socket.once('open', open));
    return this;
  }
  leave = () => this.socket?.terminate();
  send = (t: string, d: unknown) => this.socket?.send(JSON.stringify({ t, d }));

  /** Waits for the next frame of a type that fits, and removes it from `frames`. */
  async hear<T>(t: string, fits: (d: T) => boolean = () => true): Promise<T> {
    for (;;) {
      const at = this.frames.findIndex((frame) => frame.t === t && fits(frame.d as T));
      if (at >= 0) return this.frames.splice(at, 1)[0].d as T;
      await new Promise<void>((wake) => {
        this.wake = wake;
      });
    }
  }
}

const PIXEL = Buffer.from('R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64');
/** The header of a WebM video, 2 × 2 pixels. */
const FILM = Buffer.from('1a45dfa3801853806701ffffffffffffff1654ae6b8aae88e086b08102ba8102', 'hex');

/** A file of a type. `words` make its content unique. */
export function sampleOf(type: string, words = ''): Buffer<ArrayBuffer> {
  const begin = type.startsWith('image/') ? PIXEL : type.startsWith('video/') ? FILM : '';
  return Buffer.concat([Buffer.from(begin), Buffer.from(words)]);
}

export const PASSWORD = 'Летний дождь 7';
let count = 0;

/** The last code that was mailed to an address. */
export const mailed = (email: string): string => printed.findLast((line) => line.includes(email))?.match(/\d{6}$/)?.[0] ?? '';

/** Signs up a new person. */
export async function newcomer(): Promise<Person> {
  const username = `person${++count}`;
  const email = `${username}@example.org`;
  // Each has an IP address of their own, since the codes for one address are limited.
  const home = { 'X-Forwarded-For': `10.0.${count >> 8}.${count & 255}` };
  const order = { username, password: PASSWORD, email };
  const { body } = await ask<{ ticket: string }>('POST', '/api/auth/register', order, undefined, undefined, home);
  const done = await ask<{ token: string; user: Me }>('POST', '/api/auth/register/confirm', { ticket: body.ticket, code: mailed(email) });
  return new Person(done.body.user, done.body.token);
}

/** Makes people's money withdrawable, as if they had earned it. */
export function untie(...people: Person[]): void {
  for (const { me } of people) service.db.run`UPDATE accounts SET tied = 0 WHERE id = ${accountOf(service, me.id).id}`;
}

/** A group of these people. The first is its owner. */
export function groupOf(...people: Person[]): Promise<Chat> {
  const [owner, ...others] = people;
  return owner.post('/api/chats', { type: 'group', title: 'Друзья', is_public: false, members: others.map(({ me }) => me.id) });
}

/** Checks the books: all balances add up to zero, and each is the sum of its entries. */
export function expectSoundBooks(db: Database): void {
  expect(db.number`SELECT sum(balance) FROM accounts`).toBe(0);
  expect(db.number`SELECT count(*) FROM accounts WHERE balance <> (SELECT total(amount) FROM entries WHERE account_id = accounts.id)`).toBe(
    0,
  );
  expect(db.number`SELECT count(*) FROM (SELECT 1 FROM entries GROUP BY operation HAVING sum(amount) <> 0)`).toBe(0);
}
