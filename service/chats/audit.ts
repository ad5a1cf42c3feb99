/*
 * Records in a server's log who did what to keep order, and hands that log out page by page.
 * `logOnServer` stores a row and tells the connected keepers, who can then ask the route for it.
 * The route checks the reader, picks a page of rows and fits names to what that reader may see.
 * The sentence for an action isn't stored but looked up on reading, so a change of words also
 * changes how old entries read. `changedWords` is a helper apart from this path: it turns the
 * difference between two states of an object into phrases.
 */
import { PER_PAGE } from '#common/limits';
import type { AuditEntry } from '#common/records/server';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { sound } from '../base/sql';
import { faceOf } from '../people/records';
import { ownChat } from './access';
import { ChatRights, isAdmin, need } from './rights';

/** The words for each action. The name of the person stands before them. */
const TEXTS = {
  channel_create: 'создал(а) канал',
  channel_update: 'изменил(а) канал',
  channel_delete: 'удалил(а) канал',
  channel_access: 'изменил(а) права канала',
  channels_layout: 'изменил(а) порядок каналов',
  category_access: 'изменил(а) права категории',
  role_create: 'создал(а) роль',
  role_update: 'изменил(а) роль',
  role_delete: 'удалил(а) роль',
  member_roles: 'изменил(а) роли участника',
  admin_update: 'назначил(а) администратора или изменил(а) его права',
  admin_remove: 'снял(а) права администратора',
  owner_change: 'передал(а) сервер новому владельцу',
  kick: 'выгнал(а)',
  ban: 'забанил(а)',
  unban: 'разбанил(а)',
  timeout: 'выдал(а) тайм-аут',
  untimeout: 'снял(а) тайм-аут',
  voice_kick: 'отключил(а) от голосового канала',
  voice_mute: 'выключил(а) микрофон или звук',
  message_delete: 'удалил(а) чужие сообщения',
  pin: 'закрепил(а) сообщение',
  unpin: 'открепил(а) сообщение',
  automod: 'Автомодерация остановила сообщение',
  settings: 'изменил(а) настройки',
  server_update: 'изменил(а) профиль сервера',
  perms: 'изменил(а) права всех участников',
  rules_update: 'изменил(а) правила',
  automod_update: 'изменил(а) автомодерацию',
  catalog_update: 'изменил(а) запись в каталоге',
  slowmode: 'изменил(а) медленный режим',
  nick: 'изменил(а) ник',
  invite_create: 'создал(а) приглашение',
  invite_revoke: 'сбросил(а) приглашение',
  invite_accept: 'впустил(а) по заявке',
  event_create: 'создал(а) событие',
  event_delete: 'отменил(а) событие',
  emoji_create: 'добавил(а) эмодзи',
  emoji_delete: 'удалил(а) эмодзи',
} satisfies Record<string, string>;

/**
 * Rows keep these keys as text. After a key is renamed or removed, older rows with it would be
 * sent without words, and a filter by the new key wouldn't find them.
 */
export type Action = keyof typeof TEXTS;

export interface AuditRow {
  id: number;
  chat_id: number;
  action: Action;
  /** Missing when automatic moderation did it. */
  actor_id?: number;
  /**
   * The id of a user, since the route looks it up among users. Other things that were changed go
   * by their name in `target`.
   */
  target_id?: number;
  /** The name of what was changed. */
  target?: string;
  /** The channel in question. Readers who can't see it don't get its name. */
  topic_id?: number;
  details?: AuditEntry['details'];
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    audit: AuditRow;
  }
}

/**
 * What a caller may add to an entry. The chat, action, actor and time are set by `logOnServer`
 * itself.
 */
type About = Pick<AuditRow, 'target_id' | 'target' | 'topic_id' | 'details'>;

/**
 * Adds to a server's log what somebody did to keep order, and has the pages of its other keepers load again. Does nothing in groups
 * and channels.
 */
export function logOnServer(service: Service, chat_id: number, action: Action, actor: { id: number } | null, about: About = {}): void {
  const { db, realtime } = service;
  if (!db.get('chats', chat_id)?.server) return;
  // The row has to be there before the frame goes out, or a page that loads again at once could
  // miss it.
  db.add('audit', { chat_id, action, actor_id: actor?.id, ...about, created_at: Date.now() });
  // Takes in everybody with a rank or at least one role, whether or not that lets them read the
  // log. The frame therefore carries just the chat's id, and the route checks the right when they
  // ask.
  const keepers = db.values<number>`
    SELECT user_id FROM members WHERE chat_id = ${chat_id} AND (role <> 'member' OR json_array_length(${sound('role_ids')}) > 0)`;
  realtime.send(keepers.filter(realtime.online), 'server:kept', { chat_id });
}

/**
 * A plain string suits a field whose new value needn't be shown; a function gets the new value and
 * the old one. A field without words is left out of the result even when it has changed.
 */
type Words<T> = { [K in keyof T]?: string | ((now: NonNullable<T[K]>, before?: T[K]) => string) };

/** Words for a switch that was flipped. */
export const flipped = (name: string) => (on: unknown) => `${name} — ${on ? 'вкл.' : 'выкл.'}`;

/** Words for a changed list: what was added and removed, at most ten of them. */
export const changedList =
  (name: string) =>
  (now: readonly string[], before: readonly string[] = []): string => {
    // From `a, b` to `b, c` this gives `+c, −a`. Each entry is cut to 40 characters.
    const joined = now.filter((one) => !before.includes(one)).map((one) => `+${one.slice(0, 40)}`);
    const left = before.filter((one) => !now.includes(one)).map((one) => `−${one.slice(0, 40)}`);
    // Additions come first, so with ten or more of them the removals are just counted: 8 added and
    // 4 removed show 8 and 2, then `и ещё 2`.
    const all = [...joined, ...left];
    return `${name} (${all.slice(0, 10).join(', ')}${all.length > 10 ? ` и ещё ${all.length - 10}` : ''})`;
  };

/** The words for all fields that have changed. Null and an empty text count as the same. */
export function changedWords<T extends object>(before: T, after: Partial<T>, words: Words<T>): string[] {
  // `||` also makes undefined, 0 and false equal to null, so a switch that goes from unset to off
  // gives no words. An empty list is not equal to null, and objects with the same keys in another
  // order count as changed.
  const same = (a: unknown, b: unknown) => JSON.stringify(a || null) === JSON.stringify(b || null);
  // The phrases follow the order of `words`, not of the change. A key that `after` doesn't have
  // counts as untouched, so a partial update can be passed as it is.
  return (Object.keys(words) as (keyof T)[])
    .filter((key) => key in after && !same(before[key], after[key]))
    .map((key) => {
      const said = words[key];
      return typeof said === 'function' ? said(after[key] as NonNullable<T[keyof T]>, before[key]) : (said as string);
    });
}

export function auditing(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/servers/:id/audit', ({ me, id, query }) => {
    // Refuses strangers, and members who still have to accept the rules, before the right itself
    // is looked at.
    const { chat, member } = ownChat(service, id, me);
    need(service, chat, member, 'view_audit', 'Журнал видят администраторы');
    // Splitting an empty text gives one empty string. Without the filter, a request that names no
    // action would look for an action called '' and find nothing; an empty list switches the
    // condition off instead.
    const actions = (query.get('action') ?? '').split(',').filter(Boolean);
    // Pages go by id and not by offset: the last id of one page, sent as `before`, gives the next
    // one without repeats, even if entries were added in between.
    const rows = db.all<AuditRow>`
      SELECT * FROM audit
      WHERE chat_id = ${id} AND id < ${check.number(query.get('before'), Number.MAX_SAFE_INTEGER)}
        AND (${!actions.length} OR action IN (SELECT value FROM json_each(${actions})))
      ORDER BY id DESC LIMIT ${PER_PAGE.audit}`;
    const rights = new ChatRights(service, chat);
    // Worked out once for the page; for such readers the check of each row's channel is skipped.
    const seesAll = isAdmin(service, member) || rights.of(member).has('administrator');
    // Inside this function `id` is the entry's and hides the chat's id from the route.
    const items = rows.map(({ id, action, actor_id, target_id, topic_id, target = null, details = {}, created_at }): AuditEntry => {
      const [actor, other] = [db.get('users', actor_id), db.get('users', target_id)];
      // The name is made for this reader, as `me.id` is passed along. Null when no user is found
      // for the id.
      const target_user = other ? { id: other.id, name: faceOf(service, other, me.id).name } : null;
      return {
        id,
        action,
        text: TEXTS[action],
        actor: actor ? faceOf(service, actor, me.id) : null,
        target_user,
        target: seesAll || topic_id === undefined || rights.sees(member, topic_id) ? target : null,
        details,
        created_at,
      };
    });
    return { items };
  });
}
