import { setTimeout as pause } from 'node:timers/promises';
import { needUnbanned } from '../auth/sessions';
import { Allowance } from '../base/allowance';
import * as check from '../base/check';
import { causedBy } from '../base/context';
import { ownOf } from '../base/own';
import { Refusal, refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import type { UserRow } from '../people/tables';
import { chatMethods } from './chats';
import { type FindFile, withFile } from './files';
import { answerInline } from './inline';
import { messageMethods } from './messages';
import { ownMethods } from './own';
import { paymentMethods } from './payments';
import { answerPress } from './presses';
import { textOf } from './values';

/** One call of a bot's. Everything that it does goes the way of a person's requests, with the rights of the bot as a member. */
export interface BotCall {
  service: Service;
  bot: UserRow;
  params: Body;
}

export const METHODS: Record<string, (call: BotCall) => unknown> = {
  ...ownMethods,
  ...messageMethods,
  ...chatMethods,
  ...paymentMethods,
  answerCallbackQuery: answerPress,
  answerInlineQuery: answerInline,
};

/** Calls of one bot: so many at once, and as many a second. A bot that calls more often is in a loop. */
const MOST = 30;
const callsOf = ownOf(() => new Allowance<number>(MOST, MOST));

function brake(service: Service, bot: number): void {
  const calls = callsOf(service);
  const wait = calls.wait(bot);
  if (wait) refuse(429, `Не больше ${MOST} вызовов в секунду`, { retry_at: Date.now() + Math.ceil(wait * 1000) });
  calls.take(bot);
}

/** Calls that wait for their turn, by what they wait for: one after another, so that words in a chat keep their order. */
const linesOf = ownOf(() => new Turns<string>(1, 500));

/** Does something as soon as the bot's share allows it, when that is within so many ms. */
async function inTime<T>(service: Service, line: string, patience: number, run: () => T): Promise<T> {
  if (!patience) return run();
  const until = Date.now() + patience;
  return linesOf(service).run(line, async () => {
    for (;;) {
      try {
        return run();
      } catch (error) {
        const { retry_at = Number.POSITIVE_INFINITY } = error instanceof Refusal && error.status === 429 ? error.more : {};
        if (retry_at > until) throw error;
        await pause(Math.max(retry_at - Date.now(), 20), undefined, { ref: false });
      }
    }
  });
}

/** What a call has besides, when the script of the bot runs here. */
interface Hosting {
  /** Knows the files of the project. */
  find?: FindFile;
  /** For how many ms it waits for its turn, in the place of a refusal. */
  patience?: number;
  /** Hears what has come of it, in the same transaction. */
  note?: (result: unknown) => void;
}

/**
 * Does what a bot asks for, by the name that bots' libraries know. Refuses in the service's words what the bot may not do
 * as a member of its chats. `botNow` gives the bot, or refuses where whoever calls doesn't speak for it any more.
 */
export async function callBot(
  service: Service,
  botNow: () => UserRow,
  method: string,
  params: Body = {},
  { find, patience = 0, note }: Hosting = {},
): Promise<unknown> {
  const bot = botNow();
  const run = Object.hasOwn(METHODS, method)
    ? METHODS[method]
    : refuse(404, `Метода ${check.text(method, 'Метод', 1000).slice(0, 60)} нет`);
  await inTime(service, `${bot.id}`, patience, () => brake(service, bot.id));
  const ready = await withFile(service, bot, method, params, find);
  const { db } = service;
  const change = (): unknown => {
    // While the files of its request were on their way, the bot may have been deleted, or got another token.
    const now = botNow();
    if (!now?.is_bot || now.gone) refuse(401, 'Такого бота больше нет');
    needUnbanned(db, now.id);
    const result = run({ service, bot: now, params: ready }) ?? true;
    note?.(result);
    return result;
  };
  return inTime(service, `${bot.id} ${textOf(params.chat_id)}`, patience, () => {
    if (db.closed) refuse(503, 'Сервис останавливается');
    return causedBy(bot.id, () => db.transaction(change));
  });
}
