/*
 * Keeps one ticket per person on top of their private chat with the support account. The messages
 * stay in the chat; a ticket holds only the status, the time of the last message and how far the
 * staff has read. Listeners on message events update tickets and send `support` frames to the
 * staff, while the admin routes list, read, answer and close them. Replies and greetings go out
 * through `writeFromSupport`, so they come back through the `posted` listener like other messages.
 */
import { LENGTHS } from '#common/limits';
import { labelOf } from '#common/messages/kinds';
import type { SupportTicket, TicketRow as TicketLine, TicketStatus } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { peerOf, privateChat } from '../chats/members';
import { countOf } from '../duty/pages';
import { staffFor } from '../duty/roles';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { faceAt } from '../people/faces';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { supportOf, writeFromSupport } from './account';

/** A conversation with the support. Each person has one. */
export interface TicketRow {
  user_id: number;
  status: TicketStatus;
  /** The time of the last message. */
  last_at: number;
  /** The last message that anybody of the staff has seen. */
  seen: number;
}

declare module '../base/timers' {
  interface Due {
    'support greets': { user_id: number; text: string };
  }
}

/** Sent by the button that begins a new chat. */
const BEGIN = '/start';
/**
 * The ticket list leaves out greetings by comparing their text with this constant and the next.
 * After a change of wording, greetings already stored would show up there as last messages.
 */
const HELLO = 'Здравствуйте! Напишите, что случилось: мы ответим здесь же.';
const THANKS = 'Спасибо, что написали! Мы прочитаем сообщение и ответим здесь же.';

/** The most messages in an open ticket. */
const THREAD = 300;

export function tickets(service: Service): void {
  const { db, events, realtime, routes, timers } = service;
  // People whose tickets changed since the last frames went out. It being empty also means that no
  // sending is scheduled.
  const news = new Set<number>();
  const tellTicket = (user_id: number) => {
    // Deleting many messages at once sends a single frame.
    if (!news.size)
      queueMicrotask(() => {
        // The microtask runs after the current synchronous code, so changes made there are
        // gathered first. Three deleted messages of one person leave one entry in the set, and so
        // one frame.
        const staff = staffFor(service, 'support').map(({ id }) => id);
        for (const one of news) realtime.send(staff, 'support', { user_id: one });
        news.clear();
      });
    news.add(user_id);
  };
  const threadOf = (userId: number) => privateChat(service, supportOf(service).id, userId).id;

  events.on('posted', ({ chat, message: { sender_id, type, text, created_at } }) => {
    if (chat.type !== 'private' || !sender_id || type === 'system') return;
    const support = supportOf(service).id;
    const user_id = sender_id === support ? peerOf(chat, support) : sender_id;
    // Passes only chats between a person and the support account. When support is the sender, the
    // person is its peer; otherwise the sender's peer has to be support.
    if (!user_id || (sender_id !== support && peerOf(chat, sender_id) !== support)) return;
    const ticket = db.get('support_tickets', user_id);
    const asks = sender_id === user_id;
    // Automatic messages don't open a ticket.
    if (!ticket && !asks) return;
    const greet = (words: string) => timers.set('support greets', Date.now() + 700, { user_id, text: words });
    // Returns before the ticket is stored, so pressing the button alone opens none. The greeting
    // that follows comes from support and finds no ticket either, so it is ignored above.
    if (asks && text === BEGIN) return void greet(HELLO);
    // Thanks go out for a first question or one that reopens a closed ticket, not for further
    // messages in an open one. This relies on the status from before the `put` below.
    if (asks && ticket?.status !== 'open') greet(THANKS);
    // A message from support keeps the status, so answering a closed ticket doesn't open it. The
    // ticket exists in that case, since the check above has returned otherwise.
    const status = asks ? 'open' : ticket!.status;
    db.put('support_tickets', { user_id, status, last_at: created_at, seen: ticket?.seen ?? 0 });
    tellTicket(user_id);
  });
  const changed = ({ chat_id }: MessageRow) => {
    const support = supportOf(service).id;
    const chat = db.get('chats', chat_id);
    const user_id = chat?.pair && peerOf(chat, support);
    // The peer is checked in both directions because a changed message may belong to a private
    // chat that support isn't part of.
    if (user_id && peerOf(chat, user_id) === support && db.get('support_tickets', user_id)) tellTicket(user_id);
  };
  events.on('worded', changed);
  events.on('deleted', ({ message, reader }) => !reader && changed(message));
  timers.on('support greets', ({ user_id, text }) => {
    // The timer fires later than the message that set it, so the person is looked up again here.
    if (!db.get('users', user_id)?.gone) writeFromSupport(service, user_id, text);
  });

  routes.on('GET /api/support/bot', () => ({ id: supportOf(service).id }));

  // Newest first; `after` carries the `last_at` of the last ticket already shown, and the page
  // goes on with older ones.
  routes.on('GET /api/admin/support', ({ query }): TicketLine[] => {
    const status = check.oneOf(query.get('status') ?? 'open', ['open', 'closed'] as const, 'Статус');
    const before = check.number(query.get('after'), Number.MAX_SAFE_INTEGER);
    const rows = db.all<TicketRow>`
      SELECT * FROM support_tickets WHERE status = ${status} AND last_at < ${before} ORDER BY last_at DESC LIMIT ${countOf(query)}`;
    return rows.map(({ user_id, last_at, seen }) => {
      const chat = threadOf(user_id);
      // The list shows the last message that isn't a greeting.
      const last = db.one<MessageRow>`
        SELECT * FROM messages WHERE chat_id = ${chat} AND type <> 'system' AND text IS NOT ${HELLO} AND text IS NOT ${THANKS}
        ORDER BY id DESC LIMIT 1`;
      // `IS NOT` in these queries also keeps rows where the text is NULL, which `<>` would drop. A
      // message without text is shown by its label.
      return {
        user: faceAt(service, user_id),
        last_text: last ? last.text || labelOf(last) : '',
        last_at,
        unread: db.number`SELECT count(*) FROM messages WHERE chat_id = ${chat} AND sender_id = ${user_id} AND id > ${seen} AND text IS NOT ${BEGIN}`,
      };
    });
  });

  const find = (userId: number): { ticket: TicketRow; user: UserRow } => {
    const [ticket, user] = [db.get('support_tickets', userId), db.get('users', userId)];
    return ticket && user ? { ticket, user } : refuse(404, 'Такого обращения нет');
  };

  routes.on('GET /api/admin/support/:user_id', ({ user_id }): SupportTicket => {
    const { ticket, user } = find(user_id);
    const bot_id = supportOf(service).id;
    const rows = db.all<MessageRow>`
      SELECT * FROM messages WHERE chat_id = ${threadOf(user_id)} AND type <> 'system' ORDER BY id DESC LIMIT ${THREAD}`;
    // The rows are still newest first here, so the first has the highest id. This has to come
    // before `reverse`, which turns the same array round in place. Reading a ticket thus marks it
    // as seen for the whole staff.
    if (rows.length) db.change('support_tickets', ticket, { seen: rows[0].id });
    // The ticket isn't unread for the others any more.
    if (rows.some(({ id, sender_id }) => sender_id === user_id && id > ticket.seen)) tellTicket(user_id);
    const messages = rows.reverse().map((row) => messageFor(service, row, bot_id));
    return { ticket: { user: faceOf(service, user), status: ticket.status }, messages, bot_id };
  });

  routes.keyed('POST /api/admin/support/:user_id', ({ user_id, body }) => {
    const { ticket } = find(user_id);
    if ('close' in body) {
      // `close: false` opens the ticket again. This branch has to tell the staff itself, whereas a
      // reply does so through the `posted` listener.
      db.change('support_tickets', ticket, { status: check.flag(body.close, 'Обращение') ? 'closed' : 'open' });
      tellTicket(user_id);
    } else writeFromSupport(service, user_id, check.text(body.text, 'Ответ', LENGTHS.reply, 1));
  });
}
