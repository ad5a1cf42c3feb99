import type { PrivacyRule } from '../../www/app/core/types';
import type { Service } from '../base/service';
import type { UserRow } from './tables';

export const areFriends = ({ db }: Service, one: number, other: number): boolean =>
  !!(db.get('friends', one, other) ?? db.get('friends', other, one))?.accepted;

/** Whether somebody lets this reader see or do what the rule is about. */
export function allows(service: Service, owner: UserRow, reader: number, rule: PrivacyRule): boolean {
  if (owner.id === reader) return true;
  return rule !== 'birthday' || areFriends(service, owner.id, reader);
}
