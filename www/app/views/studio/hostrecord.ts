import type { BotHostInfo, HostStatus } from '#common/records/studio';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { hostInfo } from './answers';
import type { LogLines } from './console/lines';

export interface HostRecord {
  /** The latest record; null before the first one has loaded. */
  readonly info: BotHostInfo | null;
  load(): Promise<BotHostInfo>;
  /** Sends a change after all earlier ones, and takes over the record in its answer. */
  change(path: string, body?: object, method?: 'POST' | 'PUT'): Promise<BotHostInfo>;
  /** Starts the program and clears the log. If the service refuses, the old lines come back. */
  start(journal: Pick<LogLines, 'clear' | 'addAll'>): Promise<void>;
}

/** Whether there is a process that can be stopped. */
export const isAlive = (status?: string): boolean => status === 'running' || status === 'starting';

interface Options {
  /** Called when the record has changed. */
  show(): void;
  signal: AbortSignal;
}

/** Loads and updates the record of a hosted bot. Late answers don't overwrite newer data. */
export function hostRecord(bot: number, { show, signal }: Options): HostRecord {
  const thing = `hosted bot ${bot}`;
  const begin = latest();
  let info: BotHostInfo | null = null;
  let asked = 0;
  let changes = 0;
  let news: { status: HostStatus; error: string; asked: number } | null = null;

  const take = (answer: BotHostInfo, question: number): BotHostInfo => {
    info = news && news.asked >= question ? { ...answer, status: news.status, error: news.error } : answer;
    show();
    return info;
  };

  const load = async (): Promise<BotHostInfo> => {
    const current = begin();
    await inTurn(thing, async () => {});
    const before = changes;
    const question = ++asked;
    const answer = await api.get(`/api/mybots/${bot}/script`, { as: hostInfo, signal });
    if (before !== changes) return load();
    return current() || !info ? take(answer, question) : info;
  };

  bus.on(
    'ws:bothost:status',
    ({ bot_id, status, error }) => {
      if (bot_id !== bot) return;
      news = { status, error, asked };
      if (!info) return;
      Object.assign(info, { status, error });
      show();
    },
    { signal },
  );

  const change: HostRecord['change'] = (path, body = {}, method = 'POST') =>
    inTurn(thing, async () => {
      changes++;
      const question = ++asked;
      return take(await api(method, `/api/mybots/${bot}/${path}`, body, { as: hostInfo }), question);
    });

  return {
    get info() {
      return info;
    },
    load,
    change,
    async start(journal) {
      journal.clear();
      try {
        journal.addAll((await change('script/start')).logs);
      } catch (error) {
        load().then(
          ({ logs }) => journal.addAll(logs),
          () => {},
        );
        throw error;
      }
    },
  };
}
