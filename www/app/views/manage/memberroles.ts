/*
 * Works out which roles a member holds, turns them into a line of names, and hands them to
 * giveRoles together with a loader that fetches the held ids afresh.
 */
import type { Chat, ChatMember } from '#common/types';
import { giveRoles } from '#components/memberroles';
import { roleDot } from '#components/rolechip';
import { members } from '#core/answers';
import { api } from '#core/api';
import { switchRow } from '#kit/rows';
import { toast } from '#kit/toast';

/**
 * A role_ids list wins even when it is empty; only a null or missing one falls back to the single
 * role_id. So a lone role_id of 5 gives [5], and a role_id of 0 gives [].
 */
const rolesOf = ({ role_ids, role_id }: ChatMember): number[] => role_ids ?? (role_id ? [role_id] : []);

/** The names of a member's roles, beginning with the highest. */
export const namesOf = ({ roles = [] }: Chat, member: ChatMember): string =>
  roles
    .filter(({ id }) => rolesOf(member).includes(id))
    .map(({ name }) => name)
    .join(', ');

/** Edits the roles of a server's member, who can have several. */
export function memberRoles({ id, roles }: Chat, member: ChatMember, onDone: () => void): void {
  if (!roles?.length) return void toast('Сначала создайте роли: Настройки → Роли');
  giveRoles({
    chat: id,
    who: member,
    roles,
    held: rolesOf(member),
    row: (role, on) => switchRow('role', role.name, on, { id: role.id, picture: roleDot(role) }),
    async load() {
      // The query goes by username or name, so the member is picked from the answer by id. The
      // result is undefined when the member isn't in it.
      const found = await api.get(`/api/chats/${id}/members?q=${encodeURIComponent(member.username ?? member.name)}`, { as: members });
      const now = found.find((one) => one.id === member.id);
      return now && rolesOf(now);
    },
    onDone,
  });
}
