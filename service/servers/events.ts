/*
 * Handles a server's events: listing, creating, changing, cancelling, joining and reminding. The
 * routes find events through `comingEvents`, so visibility and expiry are decided in one place,
 * and `eventFrom` checks the input for both creating and changing. Each stored change of an
 * event's times must be followed by `setEventTimers`, because reminders and live updates depend on
 * those timers. When a timer fires, the handler reads the event again instead of relying on what
 * was known when the timer was set.
 */
import { plural, quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { ServerEvent } from '#common/records/server';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { seeing, tellChat } from '../chats/members';
import { ChatRights, may, need } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { tellInTime } from '../reminders';
import { uploadedFace } from '../uploads/files';
import { comingEvents, endOf, isLive } from './coming';
import { serverOf } from './records';
import type { EventRow } from './tables';

/**
 * Adds this timer's payload to the shared `Due` interface, which gives `timers.set` and
 * `timers.on` a typed `id` and `moment`.
 */
declare module '../base/timers' {
  interface Due {
    /** An event begins soon, begins or ends. */
    'server event': { id: number; moment: 'soon' | 'start' | 'end' };
  }
}

const MINUTE = 60_000;
const SOON = 15 * MINUTE;
const YEAR = 366 * 24 * 60 * MINUTE;

/**
 * Sets up to three timers per event, each under a key such as "7 soon". Moments that have passed
 * get none: an event created 10 minutes before its start has its "soon" moment 5 minutes ago, so
 * only "start" and "end" are set.
 */
export function setEventTimers({ timers }: Service, event: EventRow): void {
  const { id, starts_at } = event;
  for (const [moment, at] of [
    ['soon', starts_at - SOON],
    ['start', starts_at],
    ['end', endOf(event)],
  ] as const) {
    // Cancels even if no new timer follows. Otherwise an event moved to an earlier time would keep
    // the old timer for a moment that is now past.
    timers.cancel('server event', `${id} ${moment}`);
    if (at > Date.now()) timers.set('server event', at, { id, moment }, `${id} ${moment}`);
  }
}

export function events(service: Service): void {
  const { db, routes, timers } = service;

  const tellEvents = (chat_id: number) => tellChat(service, chat_id, 'server:events', { chat_id });

  // Builds the record as one user sees it: `going` and `mine` depend on `me`. The caller passes
  // `rights` in, so a list of events shares one `ChatRights`. An event whose channel no longer
  // exists gets `channel: null`, like an event without a channel.
  const recordFor = (event: EventRow, rights: ChatRights, me: UserRow): ServerEvent => {
    const { id, title, description, starts_at, ends_at = null, cover = null, place, created_by, topic_id = null } = event;
    const topic = topic_id === null ? undefined : rights.topics.get(topic_id);
    return {
      id,
      title,
      description,
      starts_at,
      ends_at,
      cover,
      place,
      live: isLive(event),
      channel: topic ? { id: topic.id, kind: topic.kind ?? 'text', title: topic.title ?? 'общий' } : null,
      interested: db.number`SELECT count(*) FROM server_goers WHERE event_id = ${id}`,
      going: !!db.get('server_goers', id, me.id),
      mine: created_by === me.id && rights.of(db.get('members', event.chat_id, me.id)).has('manage_events'),
    };
  };

  routes.on('GET /api/servers/:id/events', ({ me, id }) => {
    const { chat, member } = serverOf(service, id, me);
    const rights = new ChatRights(service, chat);
    const all = comingEvents(service, chat, member);
    return { events: all.map((event) => recordFor(event, rights, me)), can_create: rights.of(member).has('manage_events') };
  });

  // Returns only the fields listed below, so a request can't set `id`, `chat_id` or `created_by`
  // through it.
  const eventFrom = (body: Body, chat: ChatRow, member: MemberRow) => {
    // Accepts times up to a year away in both directions. The past is allowed here so that an
    // event that has already begun can still be edited.
    const time = (value: unknown, what: string): number =>
      typeof value === 'number' && Math.abs(value - Date.now()) < YEAR
        ? Math.round(value)
        : refuse(400, `${what}: выберите время в пределах года`);
    const starts_at = time(body.starts_at, 'Начало');
    // A missing, null or zero end means no end, and `endOf` then counts two hours from the start.
    const ends_at = body.ends_at ? time(body.ends_at, 'Конец') : null;
    // Judges the end, not the start. Without an end, a start one hour ago passes, since an hour is
    // left, while a start three hours ago is refused.
    if (endOf({ starts_at, ends_at }) <= Date.now()) refuse(400, 'Это время уже прошло');
    if (ends_at && ends_at <= starts_at) refuse(400, 'Конец должен быть позже начала');
    const topic_id = typeof body.topic_id === 'number' ? check.id(body.topic_id, 'Канал') : null;
    // A hidden channel gives "not found" instead of "forbidden", so the answer doesn't reveal that
    // it exists.
    if (topic_id !== null && !new ChatRights(service, chat).sees(member, topic_id)) refuse(404, 'Канал не найден');
    return {
      starts_at,
      ends_at,
      topic_id,
      title: check.text(body.title, 'Название', LENGTHS.event, 1),
      place: check.text(body.place, 'Место', LENGTHS.event),
      description: check.text(body.description, 'Описание', LENGTHS.eventAbout),
      cover: uploadedFace(service, body.cover, /^image\//, 'Обложка'),
    };
  };
  // Searches only what `comingEvents` returns. An event that is over, belongs to another server or
  // sits in a channel hidden from the member therefore gives the same 404.
  const seenEvent = (id: number, eventId: number, me: UserRow) => {
    const { chat, member } = serverOf(service, id, me);
    const event = comingEvents(service, chat, member).find((one) => one.id === eventId);
    return { chat, member, event: event ?? refuse(404, 'Событие прошло или отменено') };
  };
  // Looks for the event before checking the right, so an event that the member can't see gives a
  // 404 whatever rights they have.
  const ownEvent = (id: number, eventId: number, me: UserRow) => {
    const found = seenEvent(id, eventId, me);
    need(service, found.chat, found.member, 'manage_events', 'События меняют администраторы');
    return found;
  };

  routes.keyed('POST /api/servers/:id/events', ({ me, id, body }) => {
    const { chat, member } = serverOf(service, id, me);
    if (!may(service, chat, member, 'manage_events')) refuse(403, 'События создают администраторы');
    const event = db.add('server_events', { ...eventFrom(body, chat, member), chat_id: id, created_by: me.id });
    // The creator counts as going and so gets the reminders. The row must exist before `recordFor`
    // counts the goers, or the answer would show nobody interested.
    db.add('server_goers', { event_id: event.id, user_id: me.id });
    setEventTimers(service, event);
    logOnServer(service, id, 'event_create', me, { target: event.title, topic_id: event.topic_id ?? undefined });
    tellEvents(id);
    return recordFor(event, new ChatRights(service, chat), me);
  });
  routes.on('PATCH /api/servers/:id/events/:event_id', ({ me, id, event_id, body }) => {
    const { chat, member, event } = ownEvent(id, event_id, me);
    // Lays the request over the stored row and checks the result as a whole. A change of only the
    // start is thus still compared with the stored end, and `ends_at: null` removes the end.
    const changed = db.change('server_events', event, eventFrom({ ...event, ...body }, chat, member));
    setEventTimers(service, changed);
    tellEvents(id);
    return recordFor(changed, new ChatRights(service, chat), me);
  });
  routes.on('DELETE /api/servers/:id/events/:event_id', ({ me, id, event_id }) => {
    const { event } = ownEvent(id, event_id, me);
    db.delete('server_events', event.id);
    logOnServer(service, id, 'event_delete', me, { target: event.title, topic_id: event.topic_id ?? undefined });
    tellEvents(id);
  });
  routes.on('POST /api/servers/:id/events/:event_id/rsvp', ({ me, id, event_id, body }) => {
    const { event } = seenEvent(id, event_id, me);
    if (check.flag(body.going, 'Участие')) db.put('server_goers', { event_id: event.id, user_id: me.id });
    else db.delete('server_goers', event.id, me.id);
    tellEvents(id);
  });

  const reminderOf = (event: EventRow, user_id: number) => {
    // Rounds to the nearest minute, so 20 seconds before the start gives 0, "begins", and 40
    // seconds after it gives -1, "already running".
    const left = Math.round((event.starts_at - Date.now()) / MINUTE);
    // After a restart, a reminder may come late.
    const when = left > 0 ? `через ${plural(left, 'минуту', 'минуты', 'минут')}` : left < 0 ? 'уже идёт' : 'начинается';
    const { locked, hidden } = db.get('members', event.chat_id, user_id) ?? {};
    // The reminder appears in a chat without a code, so it must not reveal a protected server.
    if (locked || hidden) return { text: `📅 Событие на защищённом сервере: ${when}` };
    const url = `vantiro://chat/${event.chat_id}`;
    return {
      text: `📅 **${event.title}** — ${when}\nСервер ${quoted(db.get('chats', event.chat_id)?.title)}`,
      reply_markup: { inline_keyboard: [[{ text: 'Открыть сервер', url }]] },
    };
  };

  timers.on('server event', ({ id, moment }) => {
    const event = db.get('server_events', id);
    // Deleting an event doesn't cancel its timers, so a timer may find no row.
    if (!event) return;
    // Sent at all three moments, before the early returns below: `live` depends on the clock, so
    // clients must load the events again when one begins or ends, even if no reminder is due.
    tellEvents(event.chat_id);
    // The event was over before the service started again.
    if (moment === 'end' || endOf(event) < Date.now()) return;
    // The reminder at the start is enough.
    if (moment === 'soon' && event.starts_at <= Date.now()) return;
    // The join drops goers who have left the server, since their `server_goers` rows may still be
    // there.
    const goers = db.values<number>`
      SELECT server_goers.user_id FROM server_goers
      JOIN members ON chat_id = ${event.chat_id} AND members.user_id = server_goers.user_id WHERE event_id = ${id}`;
    // Members who can't see the event's channel any more get no reminder.
    const isPlaced = event.topic_id === 0 || db.get('topics', event.topic_id);
    // If the channel is gone, the event counts as one for the whole server, as in `comingEvents`,
    // and its goers aren't filtered.
    const readers = isPlaced ? seeing(service, event.chat_id, event.topic_id, goers) : goers;
    for (const reader of readers) tellInTime(service, reader, reminderOf(event, reader));
  });
}
