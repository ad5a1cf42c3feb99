import { LENGTHS } from '#common/limits';
import type { UserAddresses } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { needAbove } from '../duty/roles';
import { personAt } from '../people/faces';
import type { UserRow } from '../people/tables';
import { ban, unban } from './bans';

/** Addresses of this machine. Behind a proxy that isn't set up, everybody seems to come from there. */
export const isLocal = (ip: string): boolean => ip === '::1' || ip.startsWith('127.');

const MOST = 50;

/** Addresses change hands, so only people seen there within so many ms count. */
const RECENT = 7 * 86_400_000;

/** Requests about the IP addresses of accounts, and to ban them. */
export function addresses(service: Service): void {
  const { db, events, routes } = service;

  const addressesOf = (userId: number) =>
    db.values<string>`SELECT ip FROM addresses WHERE user_id = ${userId} ORDER BY seen_at DESC LIMIT ${MOST}`;

  /**
   * What a ban by address affects: the person's recent addresses, and the accounts there. The staff is left out: otherwise
   * administrators could lock themselves out.
   */
  const closedWith = (user: UserRow): { ips: string[]; users: UserRow[] } => {
    const since = Date.now() - RECENT;
    const ips = db.values<string>`
      SELECT ip FROM addresses WHERE user_id = ${user.id} AND seen_at > ${since} ORDER BY seen_at DESC`.filter((ip) => !isLocal(ip));
    const users = db.all<UserRow>`
      SELECT * FROM users
      WHERE gone IS NOT TRUE AND is_bot IS NOT TRUE AND id NOT IN (SELECT user_id FROM account_bans)
        AND (id = ${user.id} OR staff_role IS NULL AND id IN (
          SELECT user_id FROM addresses WHERE seen_at > ${since} AND ip IN (SELECT value FROM json_each(${ips}))))
      ORDER BY id = ${user.id} DESC, id DESC`;
    return { ips, users };
  };

  events.on('signing up', ({ address }) => {
    if (db.get('address_bans', address)) refuse(403, 'С этого адреса нельзя создать аккаунт');
  });
  events.on('leaving', ({ id }) => void db.run`DELETE FROM addresses WHERE user_id = ${id}`);

  routes.on('GET /api/admin/users/:id/ip', ({ me, id }): UserAddresses => {
    const user = personAt(service, id);
    needAbove(me, user);
    const ips = addressesOf(id);
    const others = db.all<UserRow>`
      SELECT * FROM users
      WHERE id <> ${id} AND gone IS NOT TRUE AND id IN (SELECT user_id FROM addresses WHERE ip IN (SELECT value FROM json_each(${ips})))
      ORDER BY id DESC LIMIT ${MOST}`;
    const closed = closedWith(user);
    return {
      ips,
      same_ip_users: others.map(({ id, username = '', name }) => ({ username, name, banned: !!db.get('account_bans', id) })),
      closes: { ips: closed.ips, users: closed.users.map(({ id, username, name }) => ({ id, username, name })) },
    };
  });

  routes.keyed('POST /api/admin/ipbans', ({ me, body }) => {
    const user = personAt(service, check.id(body.user_id, 'Пользователь'));
    const reason = check.text(body.reason, 'Причина', LENGTHS.reason);
    needAbove(me, user);
    const { ips, users } = closedWith(user);
    if (!ips.length) refuse(400, 'У этого пользователя нет недавних адресов, которые можно заблокировать');
    // Only the accounts that the form showed are banned: others may have appeared since.
    const seen = Array.isArray(body.users) ? new Set(body.users) : undefined;
    const found = users.filter(({ id }) => seen?.has(id) ?? true);
    const named = ips.length > 2 ? `${ips[0]} и ещё ${ips.length - 1}` : ips.join(', ');
    for (const ip of ips) db.put('address_bans', { ip, reason, by_id: me.id, created_at: Date.now() });
    logForStaff(db, 'ip_ban', { by: me, target_id: user.id, details: [named, reason] });
    for (const one of found) ban(service, me, one, reason, true);
    return { ip: named, banned: found.length };
  });

  routes.on('GET /api/admin/ipbans', () => db.all`SELECT ip, reason, created_at FROM address_bans ORDER BY created_at DESC, ip`);

  routes.on('DELETE /api/admin/ipbans/:ip', ({ me, ip }) => {
    if (!db.delete('address_bans', ip)) refuse(404, 'Этот адрес не заблокирован');
    logForStaff(db, 'ip_unban', { by: me, details: [ip] });
    // Frees the accounts that were banned with it, unless another address of theirs is still banned.
    const freed = db.all<UserRow>`
      SELECT * FROM users
      WHERE id IN (SELECT user_id FROM account_bans WHERE by_address) AND id IN (SELECT user_id FROM addresses WHERE ip = ${ip})
        AND id NOT IN (SELECT user_id FROM addresses JOIN address_bans USING (ip))`;
    for (const user of freed) unban(service, me, user);
    return { freed: freed.length };
  });
}
