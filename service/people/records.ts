import type { Me, User } from '#common/types';
import type { Session } from '../base/guests';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { allows, isClosed, isOpen } from './privacy';
import type { UserRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** For the short record in lists and messages. Areas add their fields. */
    'face record': { record: User; user: UserRow };
    /** For the full record that a reader gets. */
    'user record': { record: User; user: UserRow; reader: number };
    /** For the user's own record. */
    'me record': { record: Me; user: UserRow; session?: Session };
    /** A request changes the user's own record. Areas store their fields of it, or refuse. */
    'me change': { me: UserRow; body: Body; changes: Partial<UserRow> };
  }
}

/** Whether readers see this user differently: by a label of their own, or without the picture. */
export const isPersonal = ({ db }: Service, user: UserRow): boolean =>
  !isOpen(user, 'avatar') || !!db.number`SELECT 1 FROM contacts WHERE user_id = ${user.id} LIMIT 1`;

/** The short record of a user, for everybody or for one reader. */
export function faceOf(service: Service, user: UserRow, reader = 0): User {
  const name = service.db.get('contacts', reader, user.id)?.name ?? user.name;
  const { id, username, avatar = null, color, is_bot, verified, emoji_status = null } = user;
  const record: User = { id, name, username, avatar, color, is_bot, verified, emoji_status };
  service.events.tell('face record', { record, user });
  if (!isOpen(user, 'avatar') && !allows(service, user, reader, 'avatar')) Object.assign(record, { avatar: null, avatar_video: null });
  return record;
}

/** `faceOf` for many users, with few queries. */
export function facesOf(service: Service, users: readonly UserRow[], reader = 0): User[] {
  const keys = { contacts: users.map(({ id }) => [reader, id]), premium: users.map(({ id }) => [id]) };
  return service.db.reading(keys, () => users.map((user) => faceOf(service, user, reader)));
}

export function userFor(service: Service, user: UserRow, reader: number): User {
  const { bio, bot_commands = [], bot_description, last_seen } = user;
  const seen = !user.is_bot && allows(service, user, reader, 'last_seen');
  const presence = seen ? { online: service.realtime.online(user.id), last_seen } : { online: false, last_seen: null };
  const about = isClosed(service, user, reader) ? {} : { bio };
  const record = { ...faceOf(service, user, reader), ...presence, ...about, ...(user.is_bot && { bot_commands, bot_description }) };
  service.events.tell('user record', { record, user, reader });
  return record;
}

export function meOf(service: Service, user: UserRow, session?: Session): Me {
  const { email, gender, birth_date, city, twofa, folders = [], privacy = {} } = user;
  const own = { email, email_verified: !!email, gender, birth_date, city, twofa: !!twofa, folders, privacy };
  const record = { ...userFor(service, user, user.id), ...own };
  service.events.tell('me record', { record, user, session });
  return record;
}
