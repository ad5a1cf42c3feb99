/*
 * Lets administrators search accounts, open one in detail, and change its balance, premium term,
 * badge, ban and written content. Money is stored in hundredths of a ruble and converted at the
 * edges: divided by 100 in answers, multiplied in requests. The changes go through the functions
 * of the wallet, premium, verification and other modules, with `me` handed on or logged here as
 * the one who acted. Several handlers depend on their order of steps, above all the ban with a
 * balance reset.
 */
import { LENGTHS } from '#common/limits';
import type { AdminUserCard, AdminUserRow } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { anyWith } from '../base/words';
import type { ChatRow } from '../chats/tables';
import { eraseComments } from '../comments/index';
import { logForStaff } from '../duty/log';
import { countOf } from '../duty/pages';
import { isAbove, needAbove } from '../duty/roles';
import { unpublish } from '../feed/posts';
import type { PostRow } from '../feed/tables';
import { erase } from '../messages/deleting';
import type { MessageRow } from '../messages/tables';
import { personAt } from '../people/faces';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { endPremium, grantPremium, premiumUntil } from '../premium/term';
import { decide, setBadge } from '../verification/requests';
import { accountOf, adjust, incomeOf } from '../wallet/books';
import type { EntryRow } from '../wallet/tables';
import { decide as decideWithdrawal } from '../wallet/withdrawals';
import { ban, unban } from './bans';

const HISTORY = 20;
/**
 * Bounds the size of one adjustment in either direction, in rubles and not in hundredths.
 */
const MOST_RUBLES = 10_000_000;
const MOST_DAYS = 3650;

/**
 * The keys double as the list of accepted `filter` values. The values are functions so that
 * `Date.now()` is read for each request; a ready condition would keep the time at which the module
 * was loaded.
 */
const FILTERS: Record<string, () => Sql> = {
  '': () => sql`TRUE`,
  premium: () => sql`id IN (SELECT user_id FROM premium WHERE until > ${Date.now()})`,
  verified: () => sql`verified`,
  banned: () => sql`id IN (SELECT user_id FROM account_bans)`,
};

/** The id in "214" or "ID 214". */
const numberIn = (text: string): number => Number(/^(?:id\s*)?(\d{1,15})$/i.exec(text)?.[1] ?? 0);

/** A condition for the accounts that a search means, by id or name. */
function meant(text: string): Sql {
  if (!text) return sql`TRUE`;
  // "214" and "ID 214" give 214, while "anya" gives 0, which stands for no id. The limit of 15
  // digits keeps the number within the exact integers of JavaScript.
  const id = numberIn(text);
  const words = anyWith(text);
  // If the text yields no words to match, the condition is FALSE and the list stays empty, instead
  // of showing everybody as an empty search does.
  return words ? sql`(id = ${id} OR id IN (SELECT rowid FROM users_words WHERE users_words MATCH ${words}))` : sql`FALSE`;
}

/** Requests of administrators to find and change accounts. */
export function users(service: Service): void {
  const { db, realtime, routes } = service;

  const rowOf = (user: UserRow): AdminUserRow => ({
    ...faceOf(service, user),
    online: realtime.online(user.id),
    banned: !!db.get('account_bans', user.id),
    balance: accountOf(service, user.id).balance / 100,
  });

  // The account with exactly this name or id comes first, then the newest. `after` is the last id of the page before.
  routes.on('GET /api/admin/users', ({ query }): AdminUserRow[] => {
    const filter = check.oneOf(query.get('filter') ?? '', Object.keys(FILTERS), 'Фильтр');
    const after = check.number(query.get('after'), Number.MAX_SAFE_INTEGER);
    const text = (query.get('q') ?? '').trim();
    const found = db.all<UserRow>`
      SELECT * FROM users
      WHERE gone IS NOT TRUE AND is_bot IS NOT TRUE AND id < ${after} AND ${FILTERS[filter]()} AND ${meant(text)}
      ORDER BY username = ${text.replace(/^@/, '')} DESC, id = ${numberIn(text)} DESC, id DESC LIMIT ${countOf(query)}`;
    return found.map(rowOf);
  });

  routes.on('GET /api/admin/users/:id', ({ me, id }): AdminUserCard => {
    const user = personAt(service, id);
    // Entries belong to a wallet account, which has its own id, so it is looked up before the
    // history.
    const account = accountOf(service, id).id;
    const entries = db.all<EntryRow>`
      SELECT * FROM entries WHERE account_id = ${account} ORDER BY created_at DESC, id DESC LIMIT ${HISTORY}`;
    // The sign of an entry moves into `incoming`: a stored -2500 is shown as an outgoing 25. For
    // the withdrawals, `total` gives 0 where `sum` would give NULL for somebody without paid ones.
    return {
      ...rowOf(user),
      created_at: user.created_at,
      birth_date: user.birth_date,
      premium_until: premiumUntil(service, id),
      ban_reason: db.get('account_bans', id)?.reason ?? '',
      earned: incomeOf(service, id, 'earn'),
      withdrawn: db.number`SELECT total(amount) FROM withdrawals WHERE user_id = ${id} AND status = 'paid'` / 100,
      messages: db.number`SELECT count(*) FROM messages WHERE sender_id = ${id}`,
      sessions: db.number`SELECT count(*) FROM sessions WHERE user_id = ${id}`,
      is_admin: !!user.is_admin,
      above: isAbove(me, user),
      history: entries.map(({ kind, amount, comment, created_at }) => ({
        kind,
        comment,
        created_at,
        incoming: amount > 0,
        amount: Math.abs(amount) / 100,
      })),
    };
  });

  routes.keyed('POST /api/admin/users/:id/balance', ({ me, id, body }) => {
    const rubles = typeof body.amount === 'number' ? body.amount : 0;
    // Rounding removes the error of the multiplication: 19.99 * 100 falls just short of 1999. Less
    // than half a hundredth, such as 0.004, becomes 0 and is refused below, like an amount that
    // isn't a number. Negative amounts pass and take money off.
    const amount = Math.round(rubles * 100);
    if (!amount) refuse(400, 'Сумма: нужно число, не ноль');
    if (Math.abs(rubles) > MOST_RUBLES) refuse(400, `Сумма: не больше ${MOST_RUBLES.toLocaleString('ru-RU')} ₽`);
    adjust(service, personAt(service, id).id, amount, check.text(body.comment, 'Комментарий', LENGTHS.payment), me);
  });

  routes.keyed('POST /api/admin/users/:id/premium', ({ me, id, body }) => {
    const { days } = body;
    // This check doesn't narrow the type for TypeScript, hence the casts below.
    if (!Number.isSafeInteger(days)) refuse(400, 'Срок: нужно число дней');
    if ((days as number) > MOST_DAYS) refuse(400, `Срок: не больше ${MOST_DAYS} дней`);
    const user = personAt(service, id);
    const given = (days as number) > 0;
    // 30 grants thirty days; 0 or a negative number ends a running term. If there is none to end,
    // the handler returns before the log, so no removal is recorded that didn't happen.
    if (given) grantPremium(service, id, 0, days as number);
    else if (premiumUntil(service, id)) endPremium(service, user);
    else return;
    logForStaff(db, given ? 'premium_give' : 'premium_remove', { by: me, target_id: id, details: [given ? `${days} дн.` : ''] });
  });

  routes.keyed('POST /api/admin/users/:id/verify', ({ me, id, body }) => {
    const verified = check.flag(body.verified, 'Галочка');
    const user = personAt(service, id);
    const waiting = db.number`SELECT id FROM verifications WHERE user_id = ${id} AND status = 'pending'`;
    // A pending request is settled by approving it, so that it doesn't stay open beside a badge
    // given by hand. The handler ends here, without the badge change and log entry below.
    if (verified && waiting) return void decide(service, waiting, true, { by: me });
    // Another administrator has already done it.
    if (!!user.verified === verified) return;
    setBadge(service, user, verified);
    logForStaff(db, verified ? 'verify_give' : 'verify_remove', { by: me, target_id: id });
  });

  routes.keyed('POST /api/admin/users/:id/ban', ({ me, id, body }) => {
    const user = personAt(service, id);
    if (!check.flag(body.banned, 'Блокировка')) return unban(service, me, user);
    // Comes before the money: if the ban is refused, the balance and the withdrawals stay as they
    // are.
    ban(service, me, user, check.text(body.reason, 'Причина', LENGTHS.reason));
    if (body.reset_balance !== true) return;
    // Open withdrawals are cancelled first, so that their money is taken as well.
    const comment = 'Обнуление при блокировке';
    for (const waiting of db.values<number>`SELECT id FROM withdrawals WHERE user_id = ${id} AND status = 'pending'`)
      decideWithdrawal(service, waiting, 'rejected', { comment, by: me });
    // Read after the loop, since a rejected withdrawal gives its money back. With 3000 on the
    // account and 5000 waiting, the balance is now 8000, and -8000 is booked; an earlier reading
    // would leave 5000 behind.
    const { balance } = accountOf(service, id);
    if (balance) adjust(service, id, -balance, comment, me);
  });

  // Deletes everything that somebody has written, also comments and scheduled texts.
  routes.keyed('POST /api/admin/users/:id/purge', ({ me, id, body }) => {
    // Has to precede the first deletion, as nothing below asks about rank again.
    needAbove(me, personAt(service, id));
    // Scheduled texts are left out of the count that is returned and logged.
    db.run`DELETE FROM scheduled WHERE user_id = ${id}`;
    let messages = eraseComments(service, id) + db.run`DELETE FROM post_comments WHERE user_id = ${id}`;
    // `erase` works on one chat at a time. In an ordinary chat `!chat.saved` makes the price
    // condition true for each row; in the saved messages just rows without a price match.
    for (const chat of db.all<ChatRow>`SELECT * FROM chats WHERE id IN (SELECT chat_id FROM messages WHERE sender_id = ${id})`) {
      // In the saved messages, those with a price are purchases, which stay.
      const written = db.all<MessageRow>`
        SELECT * FROM messages
        WHERE chat_id = ${chat.id} AND sender_id = ${id} AND type <> 'system' AND (${!chat.saved} OR price IS NULL)`;
      // A chat in which the person has only system messages gives an empty list and is skipped.
      if (written.length) erase(service, chat, written, { unlawful: true });
      messages += written.length;
    }
    // Without `posts: true` the list is empty, so nothing is unpublished and the count is 0.
    const published = body.posts === true ? db.all<PostRow>`SELECT * FROM posts WHERE user_id = ${id}` : [];
    for (const post of published) unpublish(service, post);
    const posts = published.length;
    logForStaff(db, 'purge', { by: me, target_id: id, details: [`сообщений: ${messages}, постов: ${posts}`] });
    return { messages, posts };
  });
}
