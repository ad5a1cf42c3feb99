/*
 * Stops members of a group from writing for a time, and lets them write again early. `silence`
 * stores the end in `silences` and sets a timer for the same moment; the route calls it for a
 * positive length, and otherwise removes the row and cancels the timer. When the timer fires, the
 * row is deleted and the person is told. Chat and member records read the end through `untilOf`.
 */
import { kindName } from '#common/chats/kindname';
import { plural } from '#common/format';
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { cantWrite, may, need, needAbove } from '../chats/rights';
import { note, verb } from '../messages/posting';
import type { UserRow } from '../people/tables';

declare module '../base/timers' {
  interface Due {
    'silence over': { chat_id: number; user_id: number };
  }
}

/**
 * Lengths are in minutes, as in the request. `silence` turns them into milliseconds.
 */
const HOUR = 60;
const DAY = 24 * HOUR;
const YEAR = 365 * DAY;

function period(minutes: number): string {
  // The route cuts lengths to a year, so the longest silence is announced as lasting forever,
  // though its row has an end like the others.
  if (minutes >= YEAR) return 'навсегда';
  // The largest unit that divides evenly is used: 2880 minutes are 2 days, 1500 are 25 hours, and
  // 90 stay 90 minutes.
  if (minutes % DAY === 0) return `на ${plural(minutes / DAY, 'день', 'дня', 'дней')}`;
  return minutes % HOUR === 0
    ? `на ${plural(minutes / HOUR, 'час', 'часа', 'часов')}`
    : `на ${plural(minutes, 'минуту', 'минуты', 'минут')}`;
}

/** Silences somebody in a group for at least so many minutes, and tells them. */
export function silence(
  { db, events, realtime, timers }: Service,
  chat_id: number,
  user_id: number,
  minutes: number,
  reason?: string,
): void {
  // A silence that already runs longer is kept: with 60 minutes left, asking for 10 changes
  // nothing in the end time.
  const until = Math.max(Date.now() + minutes * 60_000, db.get('silences', chat_id, user_id)?.until ?? 0);
  db.put('silences', { chat_id, user_id, until });
  // The key is made of the chat and the person. The route has to build it the same way to cancel
  // this timer.
  timers.set('silence over', until, { chat_id, user_id }, `${chat_id}:${user_id}`);
  realtime.send([user_id], 'notify', { kind: 'muted', until, reason, chat_id });
  realtime.send([user_id], 'chat', { id: chat_id, silenced_until: until });
  events.tell('rights changed', { chat_id });
}

/** Requests to silence members. It still holds when they leave and come back. */
export function silences(service: Service): void {
  const { db, events, realtime, routes, timers } = service;

  const untilOf = (chatId: number, userId: number): number => {
    const until = db.get('silences', chatId, userId)?.until ?? 0;
    // A row whose time has passed counts as no silence, even if its timer hasn't removed it yet.
    return until > Date.now() ? until : 0;
  };
  const tellSilence = (chat_id: number, user_id: number) => {
    realtime.send([user_id], 'chat', { id: chat_id, silenced_until: untilOf(chat_id, user_id) || null });
    events.tell('rights changed', { chat_id });
  };

  routes.on('POST /api/chats/:id/mute/:user_id', ({ me, id, user_id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const other = db.get('members', id, user_id) ?? refuse(404, 'Этого человека здесь уже нет');
    if (chat.type !== 'group') refuse(400, 'Запретить писать можно в группе');
    // The right to ban includes this.
    if (!may(service, chat, member, 'ban_members'))
      need(service, chat, member, 'timeout_members', `Запретить писать могут администраторы ${kindName(chat).of}`);
    if (user_id === me.id) refuse(400, 'Себе запретить писать нельзя');
    needAbove(service, chat, member, other);
    const { minutes } = body;
    // Zero and negative numbers pass: they lift the silence below.
    if (!Number.isSafeInteger(minutes)) refuse(400, 'Срок: нужно число минут');
    const reason = check.text(body.reason, 'Причина', LENGTHS.reason);
    const { name } = db.get('users', user_id) as UserRow;
    const length = Math.min(minutes as number, YEAR);
    if (length > 0) {
      // The new time replaces the old one, even if it is shorter.
      db.delete('silences', id, user_id);
      silence(service, id, user_id, length, reason || undefined);
      logOnServer(service, id, 'timeout', me, { target_id: user_id, details: { minutes: length, reason: reason || undefined } });
      note(service, id, `${me.name} ${verb(me, 'запретил')} писать ${period(length)}: ${name}${reason && `. Причина: ${reason}`}`);
    } else if (db.delete('silences', id, user_id)) {
      timers.cancel('silence over', `${id}:${user_id}`);
      tellSilence(id, user_id);
      logOnServer(service, id, 'untimeout', me, { target_id: user_id });
      note(service, id, `${me.name} снова ${verb(me, 'разрешил')} писать: ${name}`);
    }
  });

  timers.on('silence over', ({ chat_id, user_id }) => {
    // The row goes first, because `tellSilence` reads the table again and should send null.
    db.delete('silences', chat_id, user_id);
    tellSilence(chat_id, user_id);
  });

  events.on('chat record', ({ record, chat, member, reader }) => {
    if (chat.type !== 'group') return;
    record.silenced_until = untilOf(chat.id, reader) || null;
    record.cant_write = member ? cantWrite(service, chat, member) : null;
  });
  events.on('member record', ({ record, member }) => {
    const until = untilOf(member.chat_id, member.user_id);
    if (until) record.muted_until = until;
  });
}
