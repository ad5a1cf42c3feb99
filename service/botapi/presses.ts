import { Allowance } from '../base/allowance';
import * as check from '../base/check';
import type { Session } from '../base/guests';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { turnedTo } from '../bots/audience';
import { webAddress } from '../bots/mine';
import type { BotCall } from './call';
import { tellBot } from './queue';
import { messageOf, personOf } from './records';

/** Presses that wait for the bot's answer, by the id in the update. */
const presses = new Map<string, { bot: number; session: Session; at: number }>();

/** A bot can answer a press for so many ms. */
const PATIENCE = 5 * 60_000;

/** Sends presses on buttons to their bot. */
export function passPresses(service: Service): void {
  /** Presses of one person on one bot: 30 at once, then five a second. */
  const quick = new Allowance(30, 5);
  service.events.on('pressed', ({ bot, message, user, data, session }) => {
    const hand = `${bot.id} ${user.id}`;
    if (quick.wait(hand, 1)) refuse(429, 'Слишком много нажатий. Подождите секунду');
    quick.take(hand);
    const now = Date.now();
    for (const [id, { at }] of presses) {
      if (at > now - PATIENCE) break;
      presses.delete(id);
    }
    const id = secret(12);
    presses.set(id, { bot: bot.id, session, at: now });
    turnedTo(service, bot, user.id, 0);
    tellBot(service, bot, { callback_query: { id, from: personOf(service, user), message: messageOf(service, message, bot), data } });
  });
}

/**
 * Shows the bot's answer to the person who has pressed: some words, or an address to open. False when that person has stopped
 * waiting. That isn't an error, since the bot can still do what the button is for.
 */
export function answerPress({ service, bot, params }: BotCall): boolean {
  const id = check.text(params.callback_query_id, 'callback_query_id', 60, 1);
  const press = presses.get(id);
  if (!press) return false;
  if (press.bot !== bot.id) refuse(400, 'Это нажатие было не у этого бота');
  presses.delete(id);
  const answer = {
    bot: bot.name,
    text: check.text(params.text, 'Ответ', 200) || undefined,
    show_alert: params.show_alert === true || undefined,
    url: webAddress(params.url, 'Адрес') || undefined,
  };
  if (answer.text || answer.url) service.realtime.answer(press.session, 'bot_answer', answer);
  return true;
}
