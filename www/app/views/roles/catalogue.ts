import type { RoleCatalogue, RoleRecord } from '#common/records/roles';
import type { Chat, RightMap } from '#common/types';
import { api } from '#core/api';
import { list, number, object, record, text } from '#core/records';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';

const role = record<RoleRecord>({ id: number, name: text, color: text, icon: text, perms: object, members: number }, ['id', 'name'], {
  perms: {},
  members: 0,
});
const answer = record<RoleCatalogue>(
  {
    roles: list(role),
    role_perms: object,
    own: list(text),
    hints: object,
    admin_rights: object,
    admin_defaults: object,
    my_rights: object,
  },
  [],
  { roles: [], role_perms: {}, admin_rights: {}, admin_defaults: {}, my_rights: {} },
);

export const fetchRoles = ({ id }: Chat, signal?: AbortSignal): Promise<RoleCatalogue> =>
  api.get(`/api/chats/${id}/roles`, { as: answer, signal });

/** Fetches the roles for a page that needs them. Null after an error, which has a toast, or when the user has gone elsewhere. */
export async function rolesFor(chat: Chat): Promise<RoleCatalogue | null> {
  const wanted = stillWanted();
  try {
    const catalogue = await fetchRoles(chat);
    return wanted() ? catalogue : null;
  } catch (error) {
    if (wanted()) showError(error);
    return null;
  }
}

/** The names of a role's rights; empty for a role that is only a badge. */
export const givenBy = ({ perms }: RoleRecord, { role_perms }: RoleCatalogue): string[] =>
  Object.entries(role_perms).flatMap(([key, label]) => (perms[key] ? [label] : []));

/** A map of all keys with 1 for those that `isOn` accepts. */
export const rightMap = (keys: readonly string[], isOn: (key: string) => boolean): RightMap =>
  Object.fromEntries(keys.map((key) => [key, isOn(key) ? 1 : 0]));
