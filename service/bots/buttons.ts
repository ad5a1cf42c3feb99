/*
 * Takes a press on a button below a message and finds the bot that has to react. A press on a
 * person's bot goes out as the `pressed` event together with the session, and the request ends
 * there. A built-in bot reacts at once through its `press`: its edit is stored and told to the
 * readers, its answer goes only to the session that pressed.
 */
import * as check from '../base/check';
import type { Session } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { tellReaders } from '../chats/members';
import { ownMessage } from '../messages/access';
import { messageForEach } from '../messages/records';
import type { UserRow } from '../people/tables';
import { builtInBot, draftOf, type Press } from './bot';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has pressed a button of a person's bot. The bot answers later, on the same device. */
    pressed: Press & { bot: UserRow; session: Session };
  }
}

/** Requests for presses on buttons. */
export function buttons(service: Service): void {
  const { db, events, realtime, routes } = service;
  routes.keyed('POST /api/messages/:id/callback', ({ me, id, body, session }) => {
    const { message } = ownMessage(service, id, me);
    const data = check.text(body.data, 'Кнопка', 1000, 1);
    // The rows are flattened so that buttons of all rows count. A message without a keyboard gives
    // an empty list, and so a refusal.
    const keys = message.reply_markup?.inline_keyboard?.flat() ?? [];
    if (!keys.some((key) => key.callback_data === data)) refuse(400, 'Такой кнопки уже нет');
    // The sender comes last: a message found through an inline bot is sent by a person, who
    // couldn't react to the press.
    const bot = db.get('users', message.reply_markup?._bot ?? message.via_bot?.id ?? message.sender_id);
    const press = { data, message, user: me };
    if (bot?.owner_id && !builtInBot(service, bot)) return events.tell('pressed', { ...press, bot, session });
    const { answer, edit } = builtInBot(service, bot)?.press?.(service, press) ?? {};
    if (edit) {
      const changed = db.change('messages', message, draftOf(edit));
      events.tell('worded', changed);
      tellReaders(service, message, 'message_edit', messageForEach(service, changed));
    }
    if (answer) realtime.answer(session, 'bot_answer', { bot: bot?.name, ...answer });
  });
}
