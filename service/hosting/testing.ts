import { expect } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { FileAnswer, HostLogEntry, ProjectListing, TermAnswer } from '#common/records/studio';
import type { Chat, Message } from '#common/types';
import { newcomer, type Person, service } from '../testing';

let count = 0;

/** A new bot, with functions for what its owner does. */
export async function hostedBot() {
  const owner = await (await newcomer()).listen();
  const bot = await owner.post<Bot>('/api/mybots', { name: 'Проба', username: `hosted${++count}_bot` });
  const path = `/api/mybots/${bot.id}`;
  const send = async <T>(method: string, what: string, body?: Uint8Array<ArrayBuffer> | string) => {
    const answer = await fetch(`${service.url}${path}/${what}`, { method, body, headers: { Authorization: `Bearer ${owner.token}` } });
    return { status: answer.status, answer: (await answer.json()) as T };
  };
  return {
    owner,
    bot,
    path,
    send,
    write: (file: string, text: string) => owner.ask('PUT', `${path}/file`, { path: file, text }),
    read: (file: string) => owner.ask<FileAnswer>('GET', `${path}/file?path=${encodeURIComponent(file)}`),
    files: async () => (await owner.get<ProjectListing>(`${path}/files`)).files.map(({ path, dir }) => path + (dir ? '/' : '')),
    op: (body: object) => owner.ask(`POST`, `${path}/files/op`, body),
    term: (line: string, cwd = '') => owner.post<TermAnswer>(`${path}/term`, { line, cwd }),
    /** Waits for a line in the bot's log and returns its text. */
    reads: async (pattern: RegExp) => (await owner.hear<HostLogEntry>('bothost:log', ({ text }) => pattern.test(text))).text,
    /** Starts the bot with this as its main file, and waits until it runs. */
    async run(code?: string) {
      if (code !== undefined) await owner.ask('PUT', `${path}/script`, { code });
      await owner.post(`${path}/script/start`);
      const { status, error } = await owner.hear<{ status: string; error: string }>(
        'bothost:status',
        (stands) => stands.status !== 'starting' && stands.status !== 'stopped',
      );
      expect([status, error]).toEqual(['running', '']);
    },
    /** Waits for the bot's next message to somebody, who may write to it first. */
    async hears(who: Person, text?: string): Promise<Message> {
      if (text !== undefined) await who.say((await who.post<Chat>('/api/chats/private', { user_id: bot.id })).id, text);
      return who.hear<Message>('message', ({ sender }) => sender?.id === bot.id);
    },
  };
}
