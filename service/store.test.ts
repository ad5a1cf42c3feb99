/*
 * Checks that the journal survives a kill, a torn line and a damaged one. The service is bundled
 * and run as a child process first, since a SIGKILL to the test's own process would end the test;
 * later starts happen in-process through `startService`. Both tests share one temporary folder,
 * and the second works on the journal that the first leaves, so their order matters.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Chat, Message, SignInResult } from '../www/app/core/types';
import { startService } from './main';
import { ask } from './testing';

const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
/** Inside the project, where the program finds its packages. */
const program = join(import.meta.dirname, '../dist/store-test');

beforeAll(async () => {
  const { build } = await import('vite');
  const entry = join(import.meta.dirname, 'main.ts');
  await build({ configFile: false, logLevel: 'error', build: { ssr: entry, outDir: program, emptyOutDir: true } });
});
afterAll(() => {
  for (const one of [folder, program]) rmSync(one, { recursive: true });
});

async function start(): Promise<{ url: string; output: string; child: ChildProcess }> {
  const child = spawn(process.execPath, [join(program, 'main.js')], { env: { ...process.env, PORT: '0', DATA: folder } });
  let output = '';
  child.stdout.on('data', (text) => {
    output += text;
  });
  while (!output.includes('Vantiro: ')) await once(child.stdout, 'data');
  // `output` is handed over as it stands now, so what a test looks for in it must have been
  // printed by the time the address appears.
  return { url: /Vantiro: (\S+)/.exec(output)![1], output, child };
}

test('a kill in the middle of writing loses nothing that was answered', async () => {
  const first = await start();
  const [, password] = /as anya with the password (\S+)/.exec(first.output)!;
  const { token, user } = (await ask<SignInResult>('POST', '/api/auth/login', { username: 'anya', password }, '', first.url)).body;
  const { id } = (await ask<Chat>('POST', '/api/chats/private', { user_id: user.id }, token, first.url)).body;
  const path = `/api/chats/${id}/messages`;
  // A second service on the same folder must refuse to start, and name the address of the one that
  // runs.
  await expect(startService({ port: 0, data: folder })).rejects.toThrow(first.url);

  const answered: Message[] = [];
  const write = async (): Promise<void> => {
    // Only messages whose answer arrived are counted. The loop has no other end than a request
    // that fails after the kill, which is why the writers are awaited with `allSettled`.
    for (;;) {
      const { body } = await ask<Message>('POST', path, { type: 'text', text: `№ ${answered.length}` }, token, first.url);
      answered.push(body);
      if (answered.length === 500) first.child.kill('SIGKILL');
    }
  };
  const began = performance.now();
  await Promise.allSettled(Array.from({ length: 8 }, write));
  // With 8 writers at once, 500 answers must take less than 10 seconds.
  expect((performance.now() - began) / answered.length).toBeLessThan(20);

  // What a write that was cut off leaves behind.
  const journal = join(folder, 'journal');
  appendFileSync(journal, '[["messages",{"id":99999,"chat_id":1,"te');
  const second = await startService({ port: 0, data: folder });
  const kept = new Map(second.data.messagesOf(id).map((message) => [message.id, message.text]));
  for (const message of answered) expect(kept.get(message.id!)).toBe(message.text);

  // The next line doesn't grow onto the torn one, and no id comes twice, even that of a deleted message.
  const { body: last } = await ask<Message>('POST', path, { type: 'text', text: 'Снова тут' }, token, second.url);
  await ask('POST', '/api/messages/delete', { ids: [last.id], for_all: true }, token, second.url);
  await second.close();
  const third = await startService({ port: 0, data: folder });
  const { body: next } = await ask<Message>('POST', path, { type: 'text', text: 'И снова' }, token, third.url);
  // If the deleted message had id 502, this one must get 503; counting on from the highest id
  // still there would give 502 again.
  expect(next.id).toBe(last.id! + 1);
  expect(third.data.messages.get(last.id!)).toBeUndefined();
  await third.close();
});

test('a damaged line costs only itself, and a journal full of old changes becomes short', async () => {
  const journal = join(folder, 'journal');
  const lines = readFileSync(journal, 'utf8').trimEnd().split('\n');
  const old = JSON.stringify([['users', { id: 1, name: 'Прежнее имя', username: 'anya' }]]);
  // The stale rows come first, so the later real ones replace them on reading. The line that isn't
  // JSON is skipped, and makes `open` write the journal anew from the rows it holds.
  writeFileSync(journal, `${[...Array(4000).fill(old), 'damaged', ...lines].join('\n')}\n`);
  const service = await startService({ port: 0, data: folder });
  expect(service.data.userByName('anya')).toMatchObject({ name: 'Аня Ветрова' });
  await service.close();
  expect(readFileSync(journal, 'utf8')).not.toContain('Прежнее имя');
  // `journal.new` must be gone, as the rewrite renames it to `journal`.
  expect(readdirSync(folder).sort()).toEqual(['journal', 'uploads']);
});
