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

/** A call of a bot. It is carried out like the requests of a person, with the bot's own rights. */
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

/** Calls of each bot: so many at once, and so many a second. More can only come from a loop. */
const MOST = 30;
const callsOf = ownOf(() => new Allowance<number>(MOST, MOST));

function brake(service: Service, bot: number): void {
  const calls = callsOf(service);
  const wait = calls.wait(bot);
  if (wait) refuse(429, `Не больше ${MOST} вызовов в секунду`, { retry_at: Date.now() + Math.ceil(wait * 1000) });
  calls.take(bot);
}

/** Queues of waiting calls, one for each bot and chat, so that messages keep their order. */
const linesOf = ownOf(() => new Turns<string>(1, 500));

/** Runs something as soon as the limits allow it, if that is within `patience` ms. */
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

/** For scripts that run here. */
interface Hosting {
  /** Finds files of the project. */
  find?: FindFile;
  /** For how many ms a call waits instead of being refused for a limit. */
  patience?: number;
  /** Gets the result within the same transaction. */
  note?: (result: unknown) => void;
}

/**
 * Carries out a method of the bot API, under the name that bot libraries use. Refuses what the bot may not do in its chats.
 * `botNow` returns the bot, or refuses if the caller has lost control of it.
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
    // While files were received, the bot may have been deleted or got another token.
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
