import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { endChat } from '../chatlist/ending';
import { chatFor, tellCount } from '../chatlist/records';
import { peerOf, tellChat } from '../chats/members';
import { setRank } from '../chats/ranking';
import { may } from '../chats/rights';
import { type ChatRow, type MemberRow, RANK } from '../chats/tables';
import { erase } from '../messages/deleting';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';
import { endSessions } from './sessions';

declare module '../base/service' {
  interface Happenings {
    /** Somebody closes their account. Rows that refer to it are deleted with it; areas delete what else they keep. */
    leaving: UserRow;
  }
}

declare module '../people/tables' {
  interface UserRow {
    /** The account is closed. The row stays for those who have chatted with them. */
    gone?: boolean;
  }
}

/** The next owner of a chat. Undefined in a channel without another administrator. */
function heirOf({ db }: Service, { id, type }: ChatRow, owner: number): MemberRow | undefined {
  const next = db.one<MemberRow>`
    SELECT members.* FROM members JOIN users ON users.id = user_id
    WHERE chat_id = ${id} AND user_id <> ${owner} AND is_bot IS NOT TRUE ORDER BY ${RANK}, user_id LIMIT 1`;
  return type === 'channel' && next?.role === 'member' ? undefined : next;
}

function leave(service: Service, chat: ChatRow, user: UserRow): void {
  const { db, realtime } = service;
  const member = db.get('members', chat.id, user.id);
  if (chat.pair || !member) return;
  if (member.role === 'owner') {
    const heir = heirOf(service, chat, user.id);
    if (!heir) return endChat(service, chat);
    setRank(service, chat, heir, { role: 'owner' });
    realtime.send([heir.user_id], 'chat', { id: chat.id, role: 'owner' });
    // The chat was verified for its former owner.
    if (chat.verified) {
      db.change('chats', chat, { verified: false });
      tellChat(service, chat.id, 'chat', { id: chat.id, verified: false });
    }
  }
  db.delete('members', chat.id, user.id);
  tellCount(service, chat);
}

/**
 * Closes an account and deletes what its owner wrote and had. What others wrote to them stays, in a chat with a deleted account.
 * Posts of a bot in other people's channels and its receipts stay, too.
 */
export function closeAccount(service: Service, user: UserRow): void {
  const { db, events, realtime } = service;
  const { id } = user;
  for (const bot of db.all<UserRow>`SELECT * FROM users WHERE owner_id = ${id}`) closeAccount(service, bot);
  const chats = db.all<ChatRow>`
    SELECT * FROM chats
    WHERE id IN (SELECT chat_id FROM members WHERE user_id = ${id} UNION SELECT chat_id FROM messages WHERE sender_id = ${id})`;
  for (const chat of chats) {
    // Posts belong to the channel: whoever has sold it must not empty it by closing their account.
    if (!user.is_bot && (chat.type !== 'channel' || may(service, chat, db.get('members', chat.id, id), 'delete_messages'))) {
      const messages = db.all<MessageRow>`SELECT * FROM messages WHERE chat_id = ${chat.id} AND sender_id = ${id}`;
      erase(service, chat, messages, { by: id });
    }
    if (chat.saved) db.delete('chats', chat.id);
    else leave(service, chat, user);
  }
  db.run`DELETE FROM mentions WHERE user_id = ${id}`;
  db.run`DELETE FROM hidden WHERE user_id = ${id}`;
  events.tell('leaving', user);
  endSessions(service, id);
  db.delete('users', id);
  const nobody = 'nobody' as const;
  const privacy = { messages: nobody, calls: nobody, groups: nobody, last_seen: nobody, friends: nobody, discover: nobody };
  db.add('users', { id, username: secret(18), name: '', last_seen: 0, gone: true, is_bot: user.is_bot, privacy });
  for (const chat of chats) {
    const peer = peerOf(chat, id);
    if (peer) realtime.send([peer], 'chat', chatFor(service, chat, peer));
  }
}

/** Shows closed accounts as deleted. */
export function goneFaces({ events }: Service): void {
  events.on('face record', ({ record, user }) => {
    if (user.gone) Object.assign(record, { name: user.is_bot ? 'Удалённый бот' : 'Удалённый аккаунт', username: null });
  });
}
