/*
 * Finds bots and brings them into groups and channels. The search gives either matches for the
 * words or, without a query, the user's own bots. Adding checks the chat, the bot and the right to
 * add, and then joins the bot, with a rank if it comes as an administrator. For a bot that is
 * already there, the request for administrators takes over.
 */
import { kindName } from '#common/chats/kindname';
import type { FoundBot } from '#common/records/bots';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { anyWith } from '../base/words';
import { chatFor, tellCount } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { join } from '../chats/members';
import { needBots } from '../community/people';
import { note, verb } from '../messages/posting';
import { bare } from '../people/names';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { rankFrom } from '../roles/ranks';

const MOST = 50;

/** Requests to find bots and to add them to groups and channels. */
export function places(service: Service): void {
  const { db, events, routes } = service;

  /** Finds bots. Without a query, returns the user's own. */
  routes.on('GET /api/bots/search', ({ me, query }): FoundBot[] => {
    const q = bare((query.get('q') ?? '').trim());
    const words = anyWith(q);
    // A query that leaves no words, such as one of signs only, finds nothing. Without this line it
    // would list the user's own bots as if they matched.
    if (q && !words) return [];
    // The user's own bots come first, since IS NOT gives 0 for them. It also gives 1 where a bot
    // has no owner, while a plain comparison would give null.
    const found = db.all<UserRow>`
      SELECT * FROM users
      WHERE is_bot AND gone IS NOT TRUE
        AND ${words ? sql`id IN (SELECT rowid FROM users_words WHERE users_words MATCH ${words})` : sql`owner_id = ${me.id}`}
      ORDER BY owner_id IS NOT ${me.id}, name, id LIMIT ${MOST}`;
    return found.map((bot) => ({ ...userFor(service, bot, me.id), my_bot: bot.owner_id === me.id }));
  });

  routes.on('POST /api/chats/:id/bots', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(400, 'Боты бывают в группах и каналах');
    const bot = db.get('users', check.id(body.bot_id, 'Бот'));
    if (!bot?.is_bot || bot.gone) refuse(404, 'Бот не найден');
    const admin = body.admin === true;
    // A bot that is already there and isn't to become an administrator changes nothing, and the
    // chat is returned as it is.
    const there = !!db.get('members', id, bot.id);
    if (!there) {
      if (chat.type === 'channel' && !admin) refuse(400, 'В канал бот добавляется администратором');
      needBots(service, chat, member);
      // The rank is worked out before `join`, so the bot enters with it and is never a plain
      // member first.
      const rank = admin ? { role: 'admin' as const, ...rankFrom(service, chat, member, body) } : {};
      events.tell('joined', { chat, member: join(service, id, bot.id, { ...rank, by: me }) });
      // Channels get no such note.
      if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'добавил')} ${kindName(chat).into}: ${bot.name}`);
      tellCount(service, chat);
    } else if (admin) routes.ask(me, `POST /api/chats/${id}/admins/${bot.id}`, body);
    return { chat: chatFor(service, chat, me.id) };
  });
}
