import type { Me, User } from '../../www/app/core/types';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { UserRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** What lists and messages show of a person is made: areas add their fields to the record. */
    'face record': { record: User; user: UserRow };
    /** A person's whole record is made for a reader. */
    'user record': { record: User; user: UserRow; reader: number };
    /** Somebody's record of their own is made. */
    'me record': { record: Me; user: UserRow };
    /** Somebody changes their own record: areas add what they keep of the request's fields, or refuse. */
    'me change': { me: UserRow; body: Body; changes: Partial<UserRow> };
  }
}

export const isBlocked = ({ db }: Service, by: number, whom: number): boolean => !!db.get('blocks', by, whom);

export function faceOf({ events }: Service, user: UserRow): User {
  const { id, name, username, avatar = null, color, is_bot, verified, emoji_status = null } = user;
  const record = { id, name, username, avatar, color, is_bot, verified, emoji_status };
  events.tell('face record', { record, user });
  return record;
}

export function userFor(service: Service, user: UserRow, reader: number): User {
  const { bio, bot_commands = [], bot_description, last_seen } = user;
  const unseen = user.is_bot || isBlocked(service, user.id, reader);
  const presence = unseen ? { online: false, last_seen: null } : { online: service.realtime.online(user.id), last_seen };
  const record = { ...faceOf(service, user), ...presence, bio, ...(user.is_bot && { bot_commands, bot_description }) };
  service.events.tell('user record', { record, user, reader });
  return record;
}

export function meOf(service: Service, user: UserRow): Me {
  const { email, gender, birth_date, twofa, folders = [] } = user;
  const own = { email, email_verified: !!email, gender, birth_date, twofa: !!twofa, folders };
  const record = { ...userFor(service, user, user.id), ...own };
  service.events.tell('me record', { record, user });
  return record;
}
