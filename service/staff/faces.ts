import type { User } from '../../www/app/core/types';
import type { Service } from '../base/service';
import { faceOf } from '../people/records';

/** Somebody as the staff sees them, under their real name; nobody when the account is closed. */
export function faceAt(service: Service, id?: number): User | undefined {
  const user = service.db.get('users', id);
  return user && !user.gone ? faceOf(service, user) : undefined;
}
