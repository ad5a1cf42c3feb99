import type { UserRow } from './data';
import type { Service } from './service';

/** The account from which codes come to the devices that are signed in. */
export function security({ data }: Service): UserRow {
  return (
    data.userByName('vantiro_security') ??
    data.users.put({
      id: data.store.next('users'),
      name: 'Vantiro · Безопасность',
      username: 'vantiro_security',
      is_bot: true,
      verified: true,
      last_seen: 0,
      bio: 'Коды для входа и сообщения о безопасности',
    })
  );
}
