/*
 * Runs the real service on a free port with a temporary folder and talks to it as clients do, over
 * HTTP and WebSocket. The tests share one service; signUp registers a new person by reading the
 * mailed code from the captured log. A Person then makes requests with their token and, after
 * listen, collects realtime frames, which hear takes out of the queue one at a time.
 */
import { spawn } from 'node:child_process';
import { appendFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import type { Chat, Frame, Me, Message, UploadResult, User } from '../www/app/core/types';
import { type Running, startService } from './main';

/**
 * What the service logs. Codes that would be mailed are found here.
 */
const lines: string[] = [];
let service: Running;
let folder: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  // Port 0 lets the system choose a free port, so addresses are built from service.url.
  service = await startService({ port: 0, data: folder, log: (line) => lines.push(line) });
});

afterAll(async () => {
  // The service is closed first, so that it no longer uses the folder when that is deleted.
  await service.close();
  rmSync(folder, { recursive: true });
});

/**
 * Takes the newest line with this address, so a repeated code wins over an older one. Without a
 * match the result is an empty string.
 */
const mailed = (email: string): string => lines.findLast((line) => line.includes(email))?.match(/\d{6}/)?.[0] ?? '';

/**
 * Returns refusals like any other answer, so that a test can look at the status; Person.call
 * throws on them instead.
 */
async function ask<T>(
  method: string,
  path: string,
  body?: unknown,
  token?: string,
): Promise<{ status: number; body: T & { error?: string; retry_at?: number } }> {
  const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) };
  // Without a body the field stays undefined, because fetch refuses a GET request that has one.
  const answer = await fetch(service.url + path, { method, headers, body: body === undefined ? undefined : JSON.stringify(body) });
  return { status: answer.status, body: await answer.json() };
}

/** Somebody with a device: asks, and hears the realtime channel. */
class Person {
  frames: Frame[] = [];
  /**
   * Does nothing until hear waits. There is room for one waiter, so calls of hear on the same
   * person must follow one another, not overlap.
   */
  private wake = () => {};
  private ws?: WebSocket;

  constructor(
    readonly me: Me,
    readonly token: string,
  ) {}

  async call<T>(method: string, path: string, body?: unknown): Promise<T> {
    const answer = await ask<T>(method, path, body, this.token);
    if (answer.status !== 200) throw new Error(`${answer.status} ${answer.body.error}`);
    return answer.body;
  }
  get = <T>(path: string) => this.call<T>('GET', path);
  post = <T>(path: string, body: unknown = {}) => this.call<T>('POST', path, body);
  say = (chat: number, text: string, more: object = {}) =>
    this.post<Message>(`/api/chats/${chat}/messages`, { type: 'text', text, ...more });

  async listen(): Promise<this> {
    // Replaces just the first "http", which turns http into ws and https into wss.
    this.ws = new WebSocket(`${service.url.replace('http', 'ws')}/ws?token=${this.token}`);
    // Attached before the socket opens, so that frames sent right after the connection aren't
    // lost.
    this.ws.on('message', (data) => {
      this.frames.push(JSON.parse(String(data)));
      this.wake();
    });
    // onTestFinished works only while a test runs, so listen can't be called from beforeAll.
    onTestFinished(() => this.ws?.terminate());
    await new Promise((open) => this.ws?.once('open', open));
    return this;
  }
  send = (t: string, d: unknown) => this.ws?.send(JSON.stringify({ t, d }));

  /** The next frame of a type that fits; it is taken out, so that the next question finds the next one. */
  async hear<T>(t: string, fits: (d: T) => boolean = () => true): Promise<T> {
    // Looks through the queue before waiting, so a frame that came earlier is found too. Each new
    // frame wakes the loop to look again. There is no time limit here; a frame that doesn't come
    // ends in the test's own timeout.
    for (;;) {
      const at = this.frames.findIndex((frame) => frame.t === t && fits(frame.d as T));
      // Frames that were passed over stay in the queue for later questions.
      if (at >= 0) return this.frames.splice(at, 1)[0].d as T;
      await new Promise<void>((wake) => {
        this.wake = wake;
      });
    }
  }
}

let count = 0;
/**
 * The counter makes default names differ (person1, person2), which matters because the tests share
 * one service. Registering gives a ticket, and confirming it with the code gives the token.
 */
async function signUp(name = `person${++count}`): Promise<Person> {
  const email = `${name}@example.org`;
  const { body } = await ask<{ ticket: string }>('POST', '/api/auth/register', { username: name, password: 'Летний дождь 7', email });
  const done = await ask<{ token: string; user: Me }>('POST', '/api/auth/register/confirm', { ticket: body.ticket, code: mailed(email) });
  return new Person(done.body.user, done.body.token);
}

describe('two people', () => {
  test('talk: frames, unread counts, read marks, typing and presence', async () => {
    // Boris isn't listening yet on purpose: the first message has to reach him as unread.
    const [anna, boris] = [await (await signUp()).listen(), await signUp()];
    const chat = await anna.post<Chat>('/api/chats/private', { user_id: boris.me.id });
    const first = await anna.say(chat.id, 'Привет!');
    // He wasn't there: the chat waits for him, unread.
    expect(await boris.get<Chat[]>('/api/chats')).toContainEqual(expect.objectContaining({ id: chat.id, unread: 1, title: anna.me.name }));

    // Anna already listens, so she is told when he comes online.
    await boris.listen();
    expect(await anna.hear('presence')).toMatchObject({ user_id: boris.me.id, online: true });
    boris.send('typing', { chat_id: chat.id, kind: 'voice' });
    expect(await anna.hear('typing')).toMatchObject({ chat_id: chat.id, user_id: boris.me.id, kind: 'voice' });

    await boris.post(`/api/chats/${chat.id}/read`, { message_id: first.id });
    expect(await anna.hear('read')).toEqual({ chat_id: chat.id, user_id: boris.me.id, message_id: first.id });
    const answer = await boris.say(chat.id, 'И тебе', { reply_to: first.id });
    expect(answer.reply_to).toMatchObject({ id: first.id, text: 'Привет!' });
    // The filter skips a frame for Anna's own first message, should there be one in the queue.
    expect(await anna.hear<Message>('message', (message) => message.id === answer.id)).toMatchObject({ text: 'И тебе' });
    // Boris's answer is the one message Anna hasn't read, and his read mark stands at her first.
    expect(await anna.get<Chat>(`/api/chats/${chat.id}`)).toMatchObject({ unread: 1, peer_read_id: answer.id === 0 ? 0 : first.id });
  });
});
