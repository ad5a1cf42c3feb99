import { needUnbanned } from '../auth/sessions';
import { Allowance } from '../base/allowance';
import * as check from '../base/check';
import { causedBy } from '../base/context';
import { ownOf } from '../base/own';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { chatMethods } from './chats';
import { type FindFile, withFile } from './files';
import { answerInline } from './inline';
import { messageMethods } from './messages';
import { ownMethods } from './own';
import { paymentMethods } from './payments';
import { answerPress } from './presses';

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
  if (calls.wait(bot)) refuse(429, `Не больше ${MOST} вызовов в секунду`, { retry_at: Date.now() + 1000 });
  calls.take(bot);
}

/**
 * Does what a bot asks for, by the name that bots' libraries know. Refuses in the service's words what the bot may not do
 * as a member of its chats. `botNow` gives the bot, or refuses where whoever calls doesn't speak for it any more. `find` knows the
 * files of a project, where the bot has one.
 */
export async function callBot(
  service: Service,
  botNow: () => UserRow,
  method: string,
  params: Body = {},
  find?: FindFile,
): Promise<unknown> {
  const bot = botNow();
  const run = Object.hasOwn(METHODS, method)
    ? METHODS[method]
    : refuse(404, `Метода ${check.text(method, 'Метод', 1000).slice(0, 60)} нет`);
  brake(service, bot.id);
  const ready = await withFile(service, bot, method, params, find);
  const { db } = service;
  if (db.closed) refuse(503, 'Сервис останавливается');
  return causedBy(bot.id, () =>
    db.transaction(() => {
      // While the files of its request were on their way, the bot may have been deleted, or got another token.
      const now = botNow();
      if (!now?.is_bot || now.gone) refuse(401, 'Такого бота больше нет');
      needUnbanned(db, now.id);
      return run({ service, bot: now, params: ready }) ?? true;
    }),
  );
}
