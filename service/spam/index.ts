import { Allowance } from '../base/allowance';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { needPatience } from '../base/shares';
import { peerOf } from '../chats/members';
import { isAdmin } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { logForStaff } from '../duty/log';
import { setting } from '../duty/settings';
import type { MessageRow } from '../messages/tables';
import { silence } from '../moderation/silences';
import type { UserRow } from '../people/tables';
import { isLocal } from '../staff/addresses';
import { ban } from '../staff/bans';

/** Limits for flooding and for mass sign-ups. */

interface StrikeRow {
  user_id: number;
  /** How often they have flooded groups. */
  count: number;
}

declare module '../base/database' {
  interface Tables {
    spam_strikes: StrikeRow;
  }
}

const DAY = 86_400_000;
const WINDOW = 10_000;
/** Minutes of silence for the first offence, and for each further one. */
const SILENCES = [60, 1440];
const REASON = 'Слишком много сообщений подряд';

/** Whether many such messages may come at once without being typed: forwarded ones, and those that waited for the connection. */
const isGathered = ({ forward_from }: Pick<MessageRow, 'forward_from'>, body?: Body): boolean => !!forward_from || body?.waited === true;

function start(service: Service): void {
  const { db, events } = service;
  const written = new Map<number, number[]>();
  /** Messages to people who have never answered: 100 at once, and then one a second. */
  const unasked = new Allowance(100, 1);
  /** Gathered messages to groups, in units of `spam_burst`: clients wait when it is used up. */
  const gathered = new Allowance<number>(5, 1000 / WINDOW);

  const isFree = (chat: ChatRow, user: UserRow): boolean =>
    !!user.is_bot || !!user.staff_role || isAdmin(service, db.get('members', chat.id, user.id));

  events.on('signing up', ({ address }) => {
    // On the same machine, or behind a proxy that isn't set up, everybody has the same address.
    if (isLocal(address)) return;
    const made = db.number`
      SELECT count(*) FROM addresses JOIN users ON users.id = user_id WHERE ip = ${address} AND created_at > ${Date.now() - DAY}`;
    if (made >= setting(service, 'reg_per_ip')) refuse(429, 'С этого адреса сегодня создано слишком много аккаунтов. Попробуйте завтра');
  });

  events.on('sending', ({ chat, member }) => {
    const peer = chat.pair && !chat.saved && peerOf(chat, member.user_id);
    if (!peer || db.get('users', member.user_id)?.is_bot) return;
    const key = `${member.user_id} ${chat.id}`;
    const wait = unasked.wait(key);
    if (wait && !db.number`SELECT 1 FROM messages WHERE chat_id = ${chat.id} AND sender_id = ${peer} LIMIT 1`)
      refuse(429, `${REASON}. Подождите ответа`, { retry_at: Date.now() + Math.ceil(wait * 1000) });
    unasked.take(key);
  });

  events.on('sending', ({ chat, member: { user_id }, draft, body }) => {
    const user = db.get('users', user_id);
    if (chat.type !== 'group' || !isGathered(draft, body) || !user || isFree(chat, user)) return;
    const share = 1 / setting(service, 'spam_burst');
    needPatience(gathered.wait(user_id, share));
    // Taken once the request is through, so that messages that are forwarded together pass together.
    db.afterwards(() => gathered.take(user_id, share));
  });

  const punish = (user: UserRow, chat_id: number) => {
    const count = (db.get('spam_strikes', user.id)?.count ?? 0) + 1;
    db.put('spam_strikes', { user_id: user.id, count });
    if (count >= setting(service, 'spam_ban_strikes')) return ban(service, undefined, user, REASON);
    const minutes = SILENCES[Math.min(count, SILENCES.length) - 1];
    silence(service, chat_id, user.id, minutes, REASON);
    logForStaff(db, 'automute', { target_id: user.id, details: [`${minutes / 60} ч`] });
  };
  events.on('posted', ({ chat, message, body }) => {
    const { sender_id } = message;
    if (chat.type !== 'group' || !sender_id || isGathered(message, body)) return;
    const now = Date.now();
    const times = [...(written.get(sender_id) ?? []), now].filter((time) => time > now - WINDOW);
    written.set(sender_id, times);
    if (times.length < setting(service, 'spam_burst')) return;
    written.delete(sender_id);
    const user = db.get('users', sender_id);
    if (user && !isFree(chat, user)) punish(user, chat.id);
  });
}

export default {
  needs: ['auth', 'moderation', 'staff'],
  steps: ['CREATE TABLE spam_strikes (user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE, count INTEGER NOT NULL)'],
  start,
} satisfies Area;
