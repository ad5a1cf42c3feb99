/*
 * Listens to what happens in chats and passes it to `tellBot` as updates. Each listener first
 * finds the bots concerned: the other side of a pair, the member itself, or the readers from
 * `botsIn`. Then it drops those that may not know, and builds the chat, person or message anew for
 * each bot, since these records depend on who sees them. `passEvents` is called once at the start
 * and keeps no state of its own.
 */
import type { Service } from '../base/service';
import { turnedTo } from '../bots/audience';
import { peerOf } from '../chats/members';
import { ChatRights, isAdmin } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import { isVisible } from '../messages/visible';
import type { UserRow } from '../people/tables';
import { isMade, tellBot } from './queue';
import { chatOf, messageOf, personOf } from './records';

/** Turns events in chats into updates for the bots there. Bots don't get messages of other bots. */

/** People's bots that can read this group or channel. */
function botsIn(service: Service, chat: ChatRow): UserRow[] {
  // In SQLite, CROSS JOIN fixes the order of the tables: users with an owner come first, then
  // their member row in this chat, so a large chat isn't walked through member by member. The
  // filter then drops bots that are gone or may not view the chat.
  const { db } = service;
  const rights = new ChatRights(service, chat);
  return db.all<UserRow>`
    SELECT users.* FROM users CROSS JOIN members ON chat_id = ${chat.id} AND user_id = users.id
    WHERE owner_id IS NOT NULL`.filter(
    (user) => isMade(service, user) && rights.of(db.get('members', chat.id, user.id)).has('view_channel'),
  );
}

const seconds = (): number => Math.floor(Date.now() / 1000);

export function passEvents(service: Service): void {
  const { db, events } = service;

  events.on('posted', ({ chat, message }) => {
    const writer = db.get('users', message.sender_id);
    // Leaving out bots as writers also keeps two bots from answering each other without end.
    if (!writer || writer.is_bot || chat.saved || message.type === 'system' || message.type === 'enc') return;
    const peer = db.get('users', peerOf(chat, writer.id));
    // In a pair, the other side is the only candidate, and a person there leaves the list empty.
    const bots = chat.pair ? (isMade(service, peer) ? [peer] : []) : botsIn(service, chat);
    if (chat.pair) for (const bot of bots) turnedTo(service, bot, writer.id);
    for (const bot of bots) {
      // Being able to read the chat isn't enough: each message is also checked against the bot's
      // own member row.
      if (!isVisible(service, message, db.get('members', chat.id, bot.id))) continue;
      tellBot(service, bot, { [chat.type === 'channel' ? 'channel_post' : 'message']: messageOf(service, message, bot) });
    }
  });

  /** Tells a bot its new status in a chat. */
  const tellStanding = (chat: ChatRow, bot: UserRow, member?: MemberRow) => {
    // Without a member row the status is `left`, which is how `moved` reports that a bot has gone.
    const status = isAdmin(service, member) ? 'administrator' : member ? 'member' : 'left';
    tellBot(service, bot, { my_chat_member: { chat: chatOf(service, chat, bot), new_chat_member: { status } } });
  };

  /** Tells bots that a member has joined or left. A bot learns about itself by `my_chat_member`. */
  const moved = (chat: ChatRow, member: MemberRow, came: boolean) => {
    const { user_id } = member;
    const user = db.get('users', user_id);
    if (chat.pair || !user) return;
    const status = came ? 'member' : 'left';
    // The bot that moved is told here and skipped in the loop below, so it doesn't hear of itself
    // twice.
    if (isMade(service, user)) tellStanding(chat, user, came ? member : undefined);
    for (const bot of botsIn(service, chat)) {
      if (bot.id === user_id) continue;
      const [seen, person, date] = [chatOf(service, chat, bot), personOf(service, user), seconds()];
      const news = came ? { new_chat_members: [person] } : { left_chat_member: person };
      if (chat.type === 'group') tellBot(service, bot, { message: { message_id: 0, chat: seen, from: person, date, ...news } });
      // Only administrators get this one, in channels too. When a person joins a group, a bot that
      // is an administrator there gets two updates and an ordinary one gets the message alone; in
      // a channel, an ordinary bot gets none.
      if (isAdmin(service, db.get('members', chat.id, bot.id)))
        tellBot(service, bot, { chat_member: { chat: seen, from: person, date, new_chat_member: { user: person, status } } });
    }
  };
  events.on('joined', ({ chat, member }) => moved(chat, member, true));
  events.on('left', ({ chat, member }) => moved(chat, member, false));

  // Only the bot whose rank has changed is told, not the other bots in the chat.
  events.on('ranked', ({ chat, member }) => {
    const bot = db.get('users', member.user_id);
    if (isMade(service, bot)) tellStanding(chat, bot, member);
  });

  events.on('join asked', ({ chat, user }) => {
    for (const bot of botsIn(service, chat))
      if (isAdmin(service, db.get('members', chat.id, bot.id)))
        tellBot(service, bot, { chat_join_request: { chat: chatOf(service, chat, bot), from: personOf(service, user), date: seconds() } });
  });
}
